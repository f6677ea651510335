import { expect, test } from 'vitest';
import { shareTiles } from './shareTiles';

test.each([
  ['none', 3, true, '共享'],
  ['watched', 0, false, '离开共享 共享'],
  ['watched', 1, true, '离开共享'],
  ['watched', 3, false, '离开共享 共享'],
  ['own', 3, true, '停止共享'],
  ['left', 2, true, '回到共享 共享'],
  ['left', 2, false, '回到共享'],
] as const)(
  'offers tiles for share state %s, privilege %i, host %s: %s',
  (shareState, priviledge, isHost, titles) => {
    const tiles = shareTiles({ shareState, priviledge, isHost });
    expect(tiles.map(({ title }) => title).join(' ')).toBe(titles);
  },
);
