import { afterEach, expect, test } from 'vitest';
import { clock } from '../../../core/clock';
import { TestTime } from '../../../core/TestTime';
import { BoardCapture } from './BoardCapture';
import { BoardPage } from './BoardPage';

afterEach(() => clock.use());

/** Captures a page that responds to frame requests with frames. `respondWith` changes the response. */
function startCapture(hasFrames = true) {
  const time = new TestTime();
  const abortController = new AbortController();
  const page = new BoardPage(abortController.signal);
  const capture = new BoardCapture(page, abortController.signal);
  const reported: string[] = [];
  capture.events.on('started', () => reported.push('started'));
  capture.events.on('interrupted', () => reported.push('interrupted'));
  page.events.on('failed', () => reported.push('failed'));
  const canvas = document.createElement('canvas');
  const sendFrame = async () => page.events.emit('frame', await createImageBitmap(canvas));
  let requests = 0;
  let respond: () => unknown = hasFrames ? sendFrame : () => page.events.emit('frame', undefined);
  page.call = () => {
    requests++;
    void respond();
  };
  page.state.value = 'ready';
  page.events.emit('ready');
  return {
    page,
    capture,
    abortController,
    reported,
    sendFrame,
    respondWith: (next: () => unknown) => {
      respond = next;
    },
    requests: () => requests,
    /** Advances the time and returns the number of frame requests. */
    async waitSeconds(seconds: number) {
      requests = 0;
      for (let step = 0; step < seconds * 5; step++) {
        await time.advance(200);
        await new Promise((done) => setTimeout(done));
      }
      return requests;
    },
  };
}

test('requests a frame when the board changes, two more soon after, and then one per second', async () => {
  const { page, capture, abortController, reported, waitSeconds, requests } = startCapture();
  await waitSeconds(2);
  expect(reported).toEqual(['started']);
  expect(capture.track().readyState).toBe('live');
  expect(await waitSeconds(3)).toBe(3);
  const before = requests();
  page.events.emit('change');
  page.events.emit('change');
  expect(requests()).toBe(before + 1);
  expect(await waitSeconds(1)).toBe(3);
  abortController.abort();
  expect(await waitSeconds(2)).toBe(0);
});

test('continues after failed, lost or late frames, and reports when there are none for 5 s', async () => {
  const { page, reported, sendFrame, respondWith, waitSeconds } = startCapture();
  await waitSeconds(1);
  respondWith(() => page.events.emit('frame', undefined));
  page.events.emit('change');
  expect(await waitSeconds(2)).toBe(10);
  respondWith(() => {});
  expect(await waitSeconds(2)).toBe(2);
  await sendFrame();
  await waitSeconds(4);
  expect(reported).toEqual(['started']);
  await waitSeconds(9);
  expect(reported).toEqual(['started', 'interrupted']);
});

test('reports an error if the board never delivers a frame', async () => {
  const { reported, waitSeconds } = startCapture(false);
  await waitSeconds(4);
  expect(reported).toEqual([]);
  await waitSeconds(2);
  expect(reported).toEqual(['failed']);
});
