import { render } from 'preact';
import { expect, test } from 'vitest';
import { VideoSurface } from './VideoSurface';

test('shows a track, then another one, and releases the track when the element is removed', async () => {
  const seen: number[] = [];
  const view = () => document.querySelector('video')!;
  for (const width of [160, 120]) {
    const canvas = Object.assign(document.createElement('canvas'), { width, height: 90 });
    canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
    const track = canvas.captureStream().getVideoTracks()[0]!;
    render(<VideoSurface track={track} onFirstFrame={() => seen.push(view().videoWidth)} />, document.body);
    await expect.poll(() => seen).toContain(width);
  }
  const last = view();
  render(null, document.body);
  await expect.poll(() => last.srcObject).toBeNull();
});
