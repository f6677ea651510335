import type { Openings } from '../../../../tests/support/openings';

export default {
  '/MeetingHomeMoreSet': { over: '/InMeeting' },
  '/MeetingInfoContent': { over: '/InMeeting' },
  '/EndMeeting': { over: '/InMeeting' },
} satisfies Openings;
