import type { Openings } from '../../../../tests/support/openings';
import { press } from '../../../../tests/support/steps';

export default {
  '/MeetingMember': { over: '/InMeeting' },
  '/MeetingMemberHandle': { over: '/MeetingMember', by: (page) => press(page, /^张三/) },
} satisfies Openings;
