import { expect, test } from 'vitest';
import type { MemberDataModel } from '../../api/records/member';
import { byName, notesOf, type Order, sorted, tableOf, visitsOf } from './attendance';

const begin = Date.parse('2024-03-05T14:00:00+08:00') / 1000;
const visit = (userid: string, username: string, join: number, left: number): MemberDataModel => ({
  userid,
  username,
  join_time: join && begin + join,
  left_time: left && begin + left,
});
const visits = visitsOf([
  visit('2', '王芳', 60, 3785),
  visit('1', '王芳', 30, 90),
  visit('1', '王芳', 120, 360_120),
  visit('3', '=1+1', 240, 0),
  visit('4', '早退', 300, 200),
  { username: '无名' },
]);

test.each<[Order, string[][]]>([
  ['参会人名称', [['=1+1'], ['无名'], ['早退'], ['王芳2', '王芳1', '王芳1']]],
  ['入会时间', [['无名'], ['王芳1', '王芳2', '王芳1'], ['=1+1'], ['早退']]],
  ['离会时间', [['=1+1'], ['早退'], ['无名'], ['王芳1', '王芳2', '王芳1']]],
])('sorts by %s, and groups visits by name', (order, people) => {
  const names = byName(sorted(visits, order)).map((group) =>
    group.map(({ userid, username }) => username + (group.length > 1 ? userid : '')),
  );
  expect(names).toEqual(people);
});

test('exports every visit, or the first one of each person', () => {
  const all = tableOf(visits, true);
  expect(all).toEqual([
    ['王芳', '2024-03-05 14:01:00', '2024-03-05 15:03:05', '01:02:05'],
    ['王芳', '2024-03-05 14:00:30', '2024-03-05 14:01:30', '00:01:00'],
    ['王芳', '2024-03-05 14:02:00', '2024-03-09 18:02:00', '100:00:00'],
    ['=1+1', '2024-03-05 14:04:00', '未知', '未知'],
    ['早退', '2024-03-05 14:05:00', '未知', '未知'],
    ['无名', '未知', '未知', '未知'],
  ]);
  expect(tableOf(visits, false)).toEqual(all.filter((_, at) => at !== 2));
});

test.each([
  [1, '1', '张三(主持人,我)'],
  [2, '2', '张三(主讲人)'],
  [3, '1', '张三(我)'],
  [3, '2', '张三'],
])('shows a member with id 1 and role %s to user %s as %s', (role, ownId, title) => {
  const [person] = visitsOf([{ userid: '1', username: '张三', role }]);
  expect(person && person.username + notesOf(person, ownId)).toBe(title);
});
