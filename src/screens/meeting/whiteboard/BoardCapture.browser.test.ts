import { afterEach, expect, test } from 'vitest';
import { clock } from '../../../core/clock';
import { TestTime } from '../../../core/TestTime';
import { BoardCapture } from './BoardCapture';
import { BoardPage } from './BoardPage';

afterEach(() => clock.use());

/** A board whose page answers each request for a picture as it is told to. */
function aFilm(isSeen = true) {
  const time = new TestTime();
  const abortController = new AbortController();
  const page = new BoardPage(abortController.signal);
  const film = new BoardCapture(page, abortController.signal);
  const heard: string[] = [];
  film.events.on('begins', () => heard.push('begins'));
  film.events.on('breaksOff', () => heard.push('breaksOff'));
  page.events.on('failed', () => heard.push('failed'));
  const drawn = document.createElement('canvas');
  const show = async () => page.events.emit('frame', await createImageBitmap(drawn));
  let asked = 0;
  let answer: () => unknown = isSeen ? show : () => page.events.emit('frame', undefined);
  page.call = () => {
    asked++;
    void answer();
  };
  page.state.value = 'ready';
  page.events.emit('ready');
  return {
    page,
    film,
    abortController,
    heard,
    show,
    answer: (next: () => unknown) => {
      answer = next;
    },
    asked: () => asked,
    /** Lets seconds pass, and answers how many pictures were asked for. */
    async pass(seconds: number) {
      asked = 0;
      for (let pass = 0; pass < seconds * 5; pass++) {
        await time.advance(200);
        await new Promise((done) => setTimeout(done));
      }
      return asked;
    },
  };
}

test('a film asks for a picture as soon as the board changes, for some more after it, and then each second', async () => {
  const { page, film, abortController, heard, pass, asked } = aFilm();
  await pass(2);
  expect(heard).toEqual(['begins']);
  expect(film.track().readyState).toBe('live');
  expect(await pass(3)).toBe(3);
  const before = asked();
  page.events.emit('change');
  page.events.emit('change');
  expect(asked()).toBe(before + 1);
  expect(await pass(1)).toBe(3);
  abortController.abort();
  expect(await pass(2)).toBe(0);
});

test('a film goes on after pictures that fail, never come or come late, and tells when there are none', async () => {
  const { page, heard, show, answer, pass } = aFilm();
  await pass(1);
  answer(() => page.events.emit('frame', undefined));
  page.events.emit('change');
  expect(await pass(2)).toBe(10);
  answer(() => {});
  expect(await pass(2)).toBe(2);
  await show();
  await pass(4);
  expect(heard).toEqual(['begins']);
  await pass(9);
  expect(heard).toEqual(['begins', 'breaksOff']);
});

test('a board of which no picture ever comes has failed', async () => {
  const { heard, pass } = aFilm(false);
  await pass(4);
  expect(heard).toEqual([]);
  await pass(2);
  expect(heard).toEqual(['failed']);
});
