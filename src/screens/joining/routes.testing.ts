import type { Openings } from '../../../tests/support/openings';

export default {
  '/EnterMeeting': {},
  '/MeetingJoinHistory': { over: '/EnterMeeting' },
  '/MeetingConnecting': 'closes by itself',
  '/InvitedJoinMeeting': { args: { createuname: '李四', confid: '10000001' }, opensOn: '接听' },
  '/MeetingPadTransition': 'closes by itself',
} satisfies Openings;
