import type { Openings } from '../../../../tests/support/openings';

export default {
  '/CreateMeeting': { opensOn: '开始会议' },
  '/JoinCustomerServiceMeeting': {},
} satisfies Openings;
