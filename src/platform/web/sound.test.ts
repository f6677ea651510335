import { expect, test, vi } from 'vitest';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { playAudio } from './sound';

test('all members are audible with few audio elements', async () => {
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
  const playing = players.flatMap(({ srcObject }) => (srcObject ? [srcObject] : []));
  expect(playing.flatMap((tracks) => [...tracks])).toHaveLength(20);
  expect(playing.length).toBeLessThan(10);
  room.abort();
  clock.use();
  vi.unstubAllGlobals();
});
