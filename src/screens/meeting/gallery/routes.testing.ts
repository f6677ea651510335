import type { Openings } from '../../../../tests/support/openings';

export default {
  '/MeetingLayout': { over: '/InMeeting', args: { layoutType: '4', polling: '1', pollTime: '30' } },
} satisfies Openings;
