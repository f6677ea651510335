import type { Openings } from '../../../../tests/support/openings';

export default {
  '/MeetingHomeMoreSet': { over: '/InMeeting' },
  '/MeetingLayout': { over: '/InMeeting', args: { layoutType: '4', polling: '1', pollTime: '30' } },
  '/MeetingInfoContent': { over: '/InMeeting' },
  '/EndMeeting': { over: '/InMeeting' },
} satisfies Openings;
