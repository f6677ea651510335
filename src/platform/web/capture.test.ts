import { afterEach, expect, test, vi } from 'vitest';
import { capture } from './capture';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['Permission denied', 'cancelled'],
  ['the message of a host app', 'cancelled'],
  ['Permission denied by system', 'failed'],
])('if `getDisplayMedia` rejects with "%s", the screen capture counts as %s', async (message, expected) => {
  const getDisplayMedia = () => Promise.reject(new DOMException(message, 'NotAllowedError'));
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia } });
  const track = capture.screen({ width: 1280, height: 720, frameRate: 25 });
  expect(
    await track.then(
      () => 'cancelled',
      () => 'failed',
    ),
  ).toBe(expected);
});
