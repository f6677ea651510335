import type { Openings } from '../../../../tests/support/openings';

export default {
  '/MeetingSet': { over: '/InMeeting' },
  '/MeetChatSet': { over: '/InMeeting', args: { isLive: false, chatScope: 1 } },
  '/ShareTypeSelect': { over: '/InMeeting' },
  '/WaterMarkSet': { args: { waterMarkMode: 2 } },
} satisfies Openings;
