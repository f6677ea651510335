import { joinByNumber, type Openings } from '../../../../tests/support/openings';

export default {
  '/InMeeting': { over: '/EnterMeeting', by: (page) => joinByNumber(page, '10000001') },
} satisfies Openings;
