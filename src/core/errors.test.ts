import { afterAll, expect, test, vi } from 'vitest';
import { logger, logTo } from './log';

const sink = vi.fn();
logTo(sink);
afterAll(() => logTo(() => {}));

test.each([
  ['GET /login?utel=138&pwd=abc&token=def failed', 'GET /login?utel=138&pwd=***&token=*** failed'],
  ['pwd=abc', 'pwd=***'],
  ['Cookie: sessionid=xyz; lang=zh', 'Cookie: sessionid=***; lang=zh'],
  ['{"password":"a\\"b","theme":"x"}', '{"password":***,"theme":"x"}'],
  [
    '{"body":"{\\"zaktoken\\":\\"a b\\",\\"confid\\":\\"1\\"}"}',
    '{"body":"{\\"zaktoken\\":***,\\"confid\\":\\"1\\"}"}',
  ],
  ["{ pwd: 'a b', token: abc }", '{ pwd: ***, token: *** }'],
  [
    '{"meetingpwd":"1","live_password":"2","isoffvideo":"0"}',
    '{"meetingpwd":***,"live_password":***,"isoffvideo":"0"}',
  ],
  ['authorization: Bearer ab.c-d_e=, 401', 'authorization: Bearer ***, 401'],
  ["Unexpected token '<' at position 0", "Unexpected token '<' at position 0"],
])('masks the secrets in %s', (text, masked) => {
  logger('Test').info(text);
  expect(sink).toHaveBeenLastCalledWith('INFO', 'Test', masked);
});
