import { expect, test } from 'vitest';
import { beginningOf } from './beginningOf';

test.each([
  ['张三丰', '张三'],
  ['𠮷野家', '𠮷野'],
  ['👨‍👩‍👧🇨🇳家', '👨‍👩‍👧🇨🇳'],
  ['A', 'A'],
])('%s begins with %s', (text, beginning) => expect(beginningOf(text, 2)).toBe(beginning));
