import { expect, test } from 'vitest';
import { readContact, sectionsOf } from './contactSections';
import { dialled, isMobile } from './mobile';

test.each([
  ['13800000001', true],
  ['+86 138-0000-0001', true],
  ['１３８ 0000 0001', true],
  ['+1 (415) 555-2671', false],
  ['23800000001', false],
  ['1380000000', false],
  ['1380000000#', false],
])('%s can be called: %s', (typed, can) => expect(isMobile(dialled(typed))).toBe(can));

test('contacts stand under the letter with which people say their names', () => {
  const names = ['张三', 'alice', '曾国', '', '(家)', '安琪'];
  const contacts = names.map((name, id) => readContact({ name, phones: ['+86 138 0000 0001'] }, id));
  expect(sectionsOf(contacts).map(({ title, items }) => [title, ...items.map(({ name }) => name)])).toEqual([
    ['#', '13800000001', '(家)'],
    ['A', 'alice', '安琪'],
    ['Z', '张三', '曾国'],
  ]);
});
