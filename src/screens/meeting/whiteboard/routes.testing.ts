import type { Openings } from '../../../../tests/support/openings';

export default {
  '/MeetingShareWhiteBoard': { over: '/InMeeting' },
  '/ShareWhiteboardPage': { over: '/InMeeting' },
} satisfies Openings;
