import type { Openings } from '../../../../tests/support/openings';
import { joinByNumber } from '../../../../tests/support/steps';

export default {
  '/InMeeting': { over: '/EnterMeeting', by: (page) => joinByNumber(page, '10000001') },
} satisfies Openings;
