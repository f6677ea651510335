import type { Openings } from '../../../tests/support/openings';
import { press } from '../../../tests/support/steps';

const person = (id: string, username: string) => ({
  id,
  username,
  dt_ctime: `2026-03-04 10:00:0${id}`,
  extends: [{ text: '单位', value: '晨星科技' }],
});

export default {
  '/SignIn': { args: { signinID: '', isLive: '1', confid: '' } },
  '/SelectMemberRangePage': { args: { isMeeting: true } },
  '/HistoryMeetSignInList': {
    args: {
      meetData: { theme: '周会', islive: '1', starttime: '2026-03-04 10:00:00' },
      signInData: {
        data: { normal_user: [person('1', '张三'), person('2', '李四')], live_user: [person('3', '王五')] },
      },
    },
  },
  '/SignInDetail': { over: '/HistoryMeetSignInList', by: (page) => press(page, /^张三/) },
} satisfies Openings;
