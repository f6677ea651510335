import type { Openings } from '../../../../tests/support/openings';

export default {
  '/CreateCountDown': { over: '/InMeeting' },
  '/MeetingCountDown': { args: { state: '2', timeOutCount: '65' } },
} satisfies Openings;
