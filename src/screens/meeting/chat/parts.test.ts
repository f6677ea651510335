import { expect, test } from 'vitest';
import { partsOf } from './parts';

test.each([
  ['写信到 zhang.san@example.com。', 'email:zhang.san@example.com'],
  ['见www.a.com,www.b.com/c?d=%E4%BD%A0#e。', 'url:www.a.com url:www.b.com/c?d=%E4%BD%A0#e'],
  ['链接:https://a.com/b.html (http://c.com:8080/)', 'url:https://a.com/b.html url:http://c.com:8080/'],
  ['1234 或 010-12345 或 (010)12345678', 'tel:010-12345 tel:(010)12345678'],
  ['12345678901234567890', 'tel:123456789012345678'],
  ['没有', ''],
])('%s', (text, found) => {
  const parts = partsOf(text);
  expect(parts.map((part) => part.text).join('')).toBe(text);
  expect(parts.flatMap(({ kind, text }) => (kind ? `${kind}:${text}` : [])).join(' ')).toBe(found);
});

test('no message is so made that it takes long to search', () => {
  const before = process.cpuUsage().user;
  for (const piece of ['a', 'a.', 'a-', 'a@', 'a.b@']) partsOf(piece.repeat(40_000 / piece.length));
  expect((process.cpuUsage().user - before) / 1e6).toBeLessThan(1.5);
});
