import { expect, test } from 'vitest';
import { personName } from './personName';

test.each([
  ['\u202e三张\u202c', '三张'],
  ['\u2066李四\u2069', '李四'],
  ['👨\u200d👩\u200d👧', '👨\u200d👩\u200d👧'],
  ['می\u200cخواهم', 'می\u200cخواهم'],
  ['\u200b\u3164 \u2060', ''],
  ['\u202e', ''],
  ['张三\n主持人：\r\n\u2028请输入密码', '张三 主持人： 请输入密码'],
])('the name %j becomes %j', (written, read) => expect(personName(written)).toBe(read));
