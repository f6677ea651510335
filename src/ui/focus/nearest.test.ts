import { expect, test } from 'vitest';
import { type Box, type Direction, nearest } from './nearest';

/** Each letter is a control. Adjacent equal letters are one wide control. */
function layout(rows: string[]): [string, Box][] {
  const boxes = new Map<string, Box>();
  rows.forEach((row, y) => {
    [...row].forEach((letter, x) => {
      if (letter === ' ') return;
      const before = boxes.get(letter) ?? { left: x * 50, top: y * 50, right: 0, bottom: 0 };
      boxes.set(letter, { ...before, right: x * 50 + 40, bottom: y * 50 + 40 });
    });
  });
  return [...boxes];
}

test.each<[layout: string, rows: string[], moves: string]>([
  ['a grid', ['abc', 'def', 'ghi'], 'e up b, e down h, e left d, e right f, a left -, a up -, i right -'],
  ['a short last row', ['abc', 'd  '], 'c down d, d up a, d right -'],
  ['rows under a bar', ['a   b', 'ccccc', 'ddddd'], 'a right b, a down c, b down c, c down d, c up a'],
  ['two buttons under a field', ['aaaaaaaa', '  b  c  '], 'a down b, b right c, c up a, c left b'],
  ['a button at the far side', ['a      ', '      b'], 'a down b, b up a, b left -'],
  ['a menu beside its panel', ['a dddd', 'b eeee', 'c ffff'], 'b right e, e left b, c up b, d down e'],
  [
    'a picture below its buttons',
    ['pppp', 'pabp', 'pppp', 'pcpp', 'pppp'],
    'p up a, p down c, a down p, c up p, p left -',
  ],
  ['a row above a nearer button', ['a    b', ' c    '], 'a right b, c right -, c up a'],
  ['a column beside a nearer button', ['a  ', '  b', 'c  '], 'a down c, b down c'],
  [
    'tiles above rows',
    ['a        b', '  c  d  e ', '          ', 'ffffffffff'],
    'a down c, b down e, e down f, f up c',
  ],
  ['a far button above rows', ['a         ', '         b', 'cccccccccc'], 'a down c, b down c'],
])('arrow keys in %s', (_, rows, moves) => {
  const boxes = layout(rows);
  const reached = moves.split(', ').map((move) => {
    const [from, direction] = move.split(' ') as [string, Direction];
    const others = boxes.filter(([name]) => name !== from);
    const start = boxes.find(([name]) => name === from)?.[1] as Box;
    return `${from} ${direction} ${nearest(start, others, direction) ?? '-'}`;
  });
  expect(reached.join(', ')).toBe(moves);
});
