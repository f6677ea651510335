import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { clock } from '../core/clock';
import { getSystemInfoModel, systemInfoModel } from '../core/SystemTool';
import { TestTime } from '../core/TestTime';
import type { MessagePortLike } from '../host/HostPort';
import { Layers } from '../ui/overlays/Layers';

/** The results of the simulated host app, by method. It rejects all other calls. */
let answers: Record<string, unknown> = {};
let calls: { method: string; arguments?: unknown }[] = [];
const port: MessagePortLike = {
  onmessage: null,
  postMessage(text) {
    const { id, channel: _, ...call } = JSON.parse(text);
    calls.push(call);
    const answer =
      call.method in answers ? { result: answers[call.method] } : { error: { code: 'io', message: '' } };
    setTimeout(() => port.onmessage?.({ data: JSON.stringify({ id, ...answer }) }));
  },
};
window.hostPort = port;
const { exportFile, exportFolder, saveToGallery } = await import('./files');

const root = document.body.appendChild(document.createElement('div'));
const level = (sdkInt: number) => {
  systemInfoModel.value = getSystemInfoModel({ manufacturer: '', model: '', id: '', sdkInt });
};

beforeEach(() => {
  calls = [];
  answers = {};
  render(<Layers />, root);
});
afterEach(() => {
  render(null, root);
  clock.use();
});

test.each([
  [true, '/storage/emulated/0/Android/data/app/files', '/storage/emulated/0/mivorayun/download'],
  [
    false,
    '/storage/emulated/0/Android/data/app/files',
    '/storage/emulated/0/Android/data/app/files/mivorayun/download',
  ],
  [true, '/mnt/sdcard', '/mnt/sdcard/mivorayun/download'],
])('exports to the right folder: shared storage %s, app directory %s', (shared, directory, folder) => {
  expect(exportFolder(directory, 'download', shared)).toBe(folder);
});

const bytes = new Uint8Array([0, 255, 10, 128]);
const exported = (make = async (): Promise<Blob | null> => new Blob([bytes])) =>
  exportFile('会议纪要', '../周会\n?.png', make);

test('writes an export into its folder, whatever its name contains', async () => {
  level(30);
  Object.assign(answers, { getExternalStorageDirectory: '/files', write: null });
  const path = '/files/mivorayun/会议纪要/..周会.png';
  expect(await exported()).toBe(path);
  expect(calls.pop()).toEqual({ method: 'write', arguments: { path, content: 'AP8KgA==' } });
  expect(calls.map(({ method }) => method)).not.toContain('request');
});

test('shows a notice if an export fails', async () => {
  clock.use(new TestTime()); // so that notices stay
  level(30);
  answers.getExternalStorageDirectory = '/files';
  const failures = [
    async () => null,
    async () => new Blob(),
    () => Promise.reject(new Error('no memory')),
    undefined, // a valid file, but the host app rejects `write`
  ];
  for (const [index, make] of failures.entries()) {
    expect(await exported(make)).toBeUndefined();
    await expect.poll(() => page.getByText('导出失败，请重试').all().length).toBe(index + 1);
  }
  expect(calls.map(({ method }) => method)).toEqual(['getExternalStorageDirectory', 'write']);
});

test('requests the storage permission on old devices, and offers the settings if it was permanently denied', async () => {
  level(29);
  Object.assign(answers, { getExternalStorageDirectory: '/storage/emulated/0/app', write: null });
  answers.request = 'denied';
  expect(await exported()).toBeUndefined();
  answers.request = 'permanentlyDenied';
  expect(await saveToGallery('白板.png', new Blob())).toBe(false);
  await page.getByRole('button', { name: '前往设置' }).click();
  await expect.poll(() => calls.map(({ method }) => method)).toEqual(['request', 'request', 'openSettings']);
  answers.request = 'granted';
  expect(await exported()).toBe('/storage/emulated/0/mivorayun/会议纪要/..周会.png');
});

test('returns whether the host app has saved a picture', async () => {
  level(30);
  expect(await saveToGallery('白板.png', new Blob([bytes]))).toBe(false);
  answers.saveToGallery = null;
  expect(await saveToGallery('白板.png', new Blob([bytes]))).toBe(true);
});
