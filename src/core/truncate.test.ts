import { expect, test } from 'vitest';
import { truncate } from './truncate';

test.each([
  ['张三丰', '张三'],
  ['𠮷野家', '𠮷野'],
  ['👨‍👩‍👧🇨🇳家', '👨‍👩‍👧🇨🇳'],
  ['A', 'A'],
])('shortens %s to %s', (text, shortened) => expect(truncate(text, 2)).toBe(shortened));
