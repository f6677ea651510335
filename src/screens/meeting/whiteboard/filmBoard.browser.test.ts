import { afterEach, expect, test } from 'vitest';
import { clock } from '../../../core/clock';
import { Events } from '../../../core/Events';
import { TestTime } from '../../../core/TestTime';
import type { BoardPage } from './BoardPage';
import { filmBoard } from './filmBoard';

afterEach(() => clock.use());

test('a film asks for pictures while the board changes, and for none once its track has ended', async () => {
  const time = new TestTime();
  const picture = await createImageBitmap(new ImageData(4, 3));
  let asked = 0;
  const page: BoardPage = {
    events: new Events(),
    call() {},
    frame: async () => {
      asked++;
      return createImageBitmap(picture);
    },
    picture: async () => new Blob(),
  };
  const track = await filmBoard(page, new AbortController().signal);
  const pass = async () => {
    for (let picture = 0; picture < 10; picture++) {
      await time.advance(200);
      await new Promise((done) => setTimeout(done));
    }
  };
  await pass();
  expect(asked).toBe(4);
  track.stop();
  page.events.emit('change', 'here');
  await pass();
  expect([asked, time.waiting]).toEqual([4, 0]);
});
