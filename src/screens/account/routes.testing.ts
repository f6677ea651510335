import type { Openings } from '../../../tests/support/openings';

const tel = '13800000001';

export default {
  '/login': {},
  '/welcomeLogin': {},
  '/passwordLogin': { args: { tel } },
  '/resgister': {},
  '/inputCodePage': { args: { telKey: tel, typeKey: 'MessageCodeLogin' } },
  '/setPwd': { args: { code: '1234', type: 'Reset' } },
  '/goToClient': {},
  '/SystemSet': {},
  '/GeneralSet': {},
  '/AccountSafety': {},
  '/ChangePhone': {},
  '/SetSelfInfo': {},
  '/SetOneInfo': { args: { title: '名称', hintText: '名称', defaultStr: '张三' } },
  '/AccountDetail': {},
} satisfies Openings;
