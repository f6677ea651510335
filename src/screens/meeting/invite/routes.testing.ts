import type { Openings } from '../../../../tests/support/openings';
import { open, press } from '../../../../tests/support/steps';

export default {
  '/MeetinginviteAlert': { over: '/InMeeting' },
  '/DialInvite': { over: '/InMeeting' },
  '/contactSelect': {
    over: '/InMeeting',
    by: async (page) => {
      const data = ['张三', '李四', 'alice'].map((name, at) => ({ name, phones: [`1380000000${at}`, '1'] }));
      await page.route('**/dev/contacts', (route) => route.fulfill({ json: { data } }));
      await open(page, '/contactSelect');
    },
  },
  '/selectedContact': {
    over: '/contactSelect',
    by: async (page) => {
      await page.getByRole('checkbox').first().check();
      await press(page, '已选的人');
    },
  },
  '/SipInvite': { over: '/InMeeting' },
} satisfies Openings;
