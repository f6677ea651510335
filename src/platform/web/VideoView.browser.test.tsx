import { render } from 'preact';
import { expect, test } from 'vitest';
import { VideoView } from './VideoView';

test('shows a track, then another, and lets go of it at the end', async () => {
  const seen: string[] = [];
  const show = (width: number) => {
    const canvas = Object.assign(document.createElement('canvas'), { width, height: 90 });
    canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
    const [track] = canvas.captureStream().getVideoTracks();
    const onFirstFrame = () => seen.push(`picture ${width}`);
    const onResize = (size: { width: number }) => seen.push(`width ${size.width}`);
    render(
      <VideoView track={track} fit="cover" onFirstFrame={onFirstFrame} onResize={onResize} />,
      document.body,
    );
  };
  for (const width of [160, 120]) {
    show(width);
    await expect.poll(() => seen).toEqual(expect.arrayContaining([`width ${width}`, `picture ${width}`]));
  }
  const view = document.querySelector('video')!;
  render(null, document.body);
  expect(view.srcObject).toBeNull();
});
