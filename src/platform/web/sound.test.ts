import { expect, test, vi } from 'vitest';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { playAudio } from './sound';

test('all members stay audible when there are too many for an audio element each', async () => {
  const time = new TestTime();
  const players: { srcObject: Set<unknown> | null }[] = [];
  class Player {
    srcObject = null;
    play = async () => players.push(this);
  }
  vi.stubGlobal('MediaStream', Set);
  vi.stubGlobal('Audio', Player);
  const room = new AbortController();
  for (let member = 0; member < 20; member++) {
    playAudio({} as MediaStreamTrack, room.signal);
    await time.advance(1000);
  }
  expect(players.flatMap(({ srcObject }) => [...(srcObject ?? [])])).toHaveLength(20);
  room.abort();
  clock.use();
  vi.unstubAllGlobals();
});
