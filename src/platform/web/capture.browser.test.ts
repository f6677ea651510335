import { afterEach, expect, test, vi } from 'vitest';
import { capture } from './capture';

afterEach(() => vi.restoreAllMocks());

/** Stands in for the person before the file dialog. */
function choose(files: File[]) {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    const chosen = new DataTransfer();
    for (const file of files) chosen.items.add(file);
    this.files = chosen.files;
    this.dispatchEvent(new Event(files.length ? 'change' : 'cancel'));
  });
}

test('a chosen picture is sent in its own shape, again and again', async () => {
  const canvas = new OffscreenCanvas(400, 200);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ff0000';
  context.fillRect(0, 0, 400, 200);
  choose([new File([await canvas.convertToBlob()], 'picture.png')]);
  const track = await capture.image({ width: 100, height: 100, frameRate: 25 });
  const video = document.createElement('video');
  video.srcObject = new MediaStream([track]);
  video.play();
  const next = () => new Promise((done) => video.requestVideoFrameCallback(done));
  await next();
  await next();
  expect([video.videoWidth, video.videoHeight]).toEqual([100, 50]);
  context.clearRect(0, 0, 400, 200);
  context.drawImage(video, 0, 0);
  const [red = 0, green = 0] = context.getImageData(50, 25, 1, 1).data;
  expect([red > 200, green < 50]).toEqual([true, true]);
  track.stop();
});

test('choosing none is a refusal', async () => {
  choose([]);
  await expect(capture.image({ width: 100, height: 100, frameRate: 25 })).rejects.toMatchObject({
    name: 'NotAllowedError',
  });
});

test('the microphone is the one that was asked for, or any if that has gone', async () => {
  (await capture.microphone()).stop();
  const devices = await navigator.mediaDevices.enumerateDevices();
  const ids = devices.filter(({ kind }) => kind === 'audioinput').map(({ deviceId }) => deviceId);
  for (const [asked, taken] of [...ids.map((id) => [id, id]), ['gone', ids[0]]]) {
    const track = await capture.microphone(asked);
    expect(track.getSettings().deviceId).toBe(taken);
    track.stop();
  }
  expect(ids.length).toBeGreaterThan(1);
});
