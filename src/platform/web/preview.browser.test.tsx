import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Layers } from '../../ui/overlays/Layers';
import { capture } from './capture';
import { previewCamera } from './preview';

test('stops the camera when the page closes, also if the camera is still starting', async () => {
  const camera = vi.spyOn(capture, 'camera');
  const [open, closed] = [new AbortController(), new AbortController()];
  const coming = previewCamera(true, closed.signal);
  closed.abort();
  expect(await coming).toBeUndefined();
  expect((await camera.mock.results[0]!.value).readyState).toBe('ended');

  const track = await previewCamera(false, open.signal);
  expect(track?.readyState).toBe('live');
  open.abort();
  expect(track?.readyState).toBe('ended');
});

test('explains where to allow the camera if the user has refused it, otherwise reports an error', async () => {
  render(<Layers />, document.body.appendChild(document.createElement('div')));
  const camera = vi.spyOn(capture, 'camera');
  camera.mockRejectedValue(new DOMException('in use', 'NotReadableError'));
  expect(await previewCamera(true, new AbortController().signal)).toBeUndefined();
  await expect.element(page.getByText('操作出错，请稍后再试')).toBeVisible();
  camera.mockRejectedValue(new DOMException('no', 'NotAllowedError'));
  expect(await previewCamera(true, new AbortController().signal)).toBeUndefined();
  await expect.element(page.getByRole('alertdialog', { name: '摄像头权限未开启' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '前往设置' })).not.toBeInTheDocument();
});
