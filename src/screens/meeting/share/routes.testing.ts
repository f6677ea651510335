import type { Openings } from '../../../../tests/support/openings';

export default {
  '/MeetingShareAlert': { over: '/InMeeting', args: { shareState: '1' } },
  '/MeetingShartStart': { over: '/InMeeting' },
} satisfies Openings;
