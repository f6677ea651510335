import { Person } from '../../../../service/testing';
import type { Openings } from '../../../../tests/support/openings';
import { joinByNumber } from '../../../../tests/support/steps';

export default {
  '/WaitingRoom': {
    over: '/EnterMeeting',
    by: async (page) => {
      const host = await Person.signIn({ url: new URL(page.url()).origin }, 2);
      const { data } = await host.create({ settings: { is_enable_waiting_room: 1 } });
      await joinByNumber(page, data[0].conf.confid);
    },
  },
} satisfies Openings;
