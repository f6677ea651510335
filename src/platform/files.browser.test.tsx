import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { getSystemInfoModel, systemInfoModel } from '../core/SystemTool';
import type { MessagePortLike } from '../host/HostPort';
import { Layers } from '../ui/above/Layers';

/** A host that answers as a test says, and refuses the rest. */
const answers: Record<string, unknown> = {};
let asked: { method: string; arguments?: unknown }[] = [];
const port: MessagePortLike = {
  onmessage: null,
  postMessage(text) {
    const { id, channel: _, ...call } = JSON.parse(text);
    asked.push(call);
    const answer =
      call.method in answers ? { result: answers[call.method] } : { error: { code: 'io', message: '' } };
    setTimeout(() => port.onmessage?.({ data: JSON.stringify({ id, ...answer }) }));
  },
};
window.hostPort = port;
const { exportFolder, mayStore, saveFile, saveToGallery } = await import('./files');

const root = document.body.appendChild(document.createElement('div'));
const level = (sdkInt: number) => {
  systemInfoModel.value = getSystemInfoModel({ manufacturer: '', model: '', id: '', sdkInt });
};

beforeEach(() => {
  asked = [];
  render(<Layers />, root);
});
afterEach(() => render(null, root));

test.each([
  [true, '/storage/emulated/0/Android/data/app/files', '/storage/emulated/0/mivorayun/download'],
  [
    false,
    '/storage/emulated/0/Android/data/app/files',
    '/storage/emulated/0/Android/data/app/files/mivorayun/download',
  ],
  [true, '/mnt/sdcard', '/mnt/sdcard/mivorayun/download'],
])('shared storage: %s, %s', (shared, directory, folder) => {
  expect(exportFolder(directory, 'download', shared)).toBe(folder);
});

test('an export is written whole, into its folder whatever its name, and a failure is told', async () => {
  level(30);
  answers.getExternalStorageDirectory = '/files';
  const bytes = new Uint8Array([0, 255, 10, 128]);
  expect(await saveFile('会议纪要', '../周会\n.png', new Blob([bytes]))).toBeUndefined();
  answers.write = null;
  const path = '/files/mivorayun/会议纪要/..周会.png';
  expect(await saveFile('会议纪要', '../周会\n.png', new Blob([bytes]))).toBe(path);
  expect(asked.pop()).toEqual({ method: 'write', arguments: { path, content: 'AP8KgA==' } });
  expect(await saveToGallery('白板.png', new Blob([bytes]))).toBe(false);
  answers.saveToGallery = null;
  expect(await saveToGallery('白板.png', new Blob([bytes]))).toBe(true);
  expect(await mayStore()).toBe(true);
  expect(asked.map(({ method }) => method)).not.toContain('request');
});

test('an old device asks people, and shows the way to the settings once it no longer does', async () => {
  level(29);
  answers.request = 'denied';
  expect(await mayStore()).toBe(false);
  answers.request = 'permanentlyDenied';
  expect(await saveToGallery('白板.png', new Blob())).toBe(false);
  await page.getByRole('button', { name: '前往设置' }).click();
  await expect.poll(() => asked.map(({ method }) => method)).toEqual(['request', 'request', 'openSettings']);
  answers.request = 'granted';
  expect(await mayStore()).toBe(true);
});
