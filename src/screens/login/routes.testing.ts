import type { Openings } from '../../../tests/support/openings';

const tel = '13800000001';

export default {
  '/login': {},
  '/welcomeLogin': {},
  '/passwordLogin': { args: { tel } },
  '/resgister': {},
  '/inputCodePage': { args: { telKey: tel, typeKey: 'MessageCodeLogin' } },
  '/setPwd': { args: { code: '1234', type: 'Reset' } },
} satisfies Openings;
