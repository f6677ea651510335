import type { Openings } from '../../../../tests/support/openings';

export default { '/MeetingStatisticsContent': { over: '/InMeeting' } } satisfies Openings;
