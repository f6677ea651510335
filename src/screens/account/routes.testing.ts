import type { Openings } from '../../../tests/support/openings';

export default {
  '/goToClient': {},
  '/SystemSet': {},
  '/GeneralSet': {},
  '/AccountSafety': {},
  '/ChangePhone': {},
  '/SetSelfInfo': {},
  '/SetOneInfo': { args: { title: '名称', hintText: '名称', defaultStr: '张三' } },
  '/AccountDetail': {},
} satisfies Openings;
