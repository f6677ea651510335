import { expect, test } from 'vitest';
import { partsOf } from './parts';

test.each([
  ['写信到 zhang.san@example.com、li@corp.online。', 'email:zhang.san@example.com email:li@corp.online'],
  ['见www.a.com,www.b.com/c?d=%E4%BD%A0#e。', 'url:www.a.com url:www.b.com/c?d=%E4%BD%A0#e'],
  [
    '链接:https://a.com/b.html;www.b.com (http://c.com:8080/)',
    'url:https://a.com/b.html url:www.b.com url:http://c.com:8080/',
  ],
  [
    'http://10.0.0.5:8080/docs/plan.zip, Https://wiki.',
    'url:http://10.0.0.5:8080/docs/plan.zip url:Https://wiki',
  ],
  [
    'https://user:pw@example.com/x Email:foo@example.com',
    'url:https://user:pw@example.com/x email:foo@example.com',
  ],
  [
    '会1http://a.com/#!/b(1),c.zip,http://c.com/计划2.doc',
    'url:http://a.com/#!/b(1),c.zip url:http://c.com/',
  ],
  [
    'http://a.com/?to=http://b.com/x(新) www.a.com/x(1)',
    'url:http://a.com/?to=http://b.com/x url:www.a.com/x',
  ],
  ['shop.company/a/b.html 10.0.0.5/a-b.zip \\\\nas\\计划2.doc 周一/周二看b.com', 'url:b.com'],
  ['1234 或 010-12345 或 (010)12345678', 'tel:010-12345 tel:(010)12345678'],
  ['12345678901234567890', 'tel:123456789012345678'],
  ['没有', ''],
])('finds links in: %s', (text, found) => {
  const parts = partsOf(text);
  expect(parts.map((part) => part.text).join('')).toBe(text);
  expect(parts.flatMap(({ kind, text }) => (kind ? `${kind}:${text}` : [])).join(' ')).toBe(found);
});

test('finds at most 100 links in a message', () => {
  const parts = partsOf('a.cn '.repeat(10_000));
  expect(parts.filter(({ kind }) => kind)).toHaveLength(100);
  expect(parts.map(({ text }) => text).join('')).toHaveLength(50_000);
});

test('searches the longest messages quickly, whatever they contain', () => {
  const before = process.cpuUsage().user;
  for (const piece of ['a', 'a.', 'a-', 'a@', 'a.b@', '/a-', 'http://a/('])
    partsOf(piece.repeat(40_000 / piece.length));
  expect((process.cpuUsage().user - before) / 1e6).toBeLessThan(1.5);
});
