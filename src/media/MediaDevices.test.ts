import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { chooseCamera, chooseMicrophone, MediaDevices, nextCamera, routeOf } from './MediaDevices';

const named = (...labels: string[]) =>
  labels.map((label, i) => ({ deviceId: `${i}`, kind: 'videoinput' as const, label }));
const outputs = (...ids: string[]) =>
  ids.map((deviceId) => ({ deviceId, kind: 'audiooutput' as const, label: deviceId }));

test.each([
  [named('Camera 1, facing back', 'Camera 0, facing front'), true, '1'],
  [named('Camera 1, facing back', 'Camera 0, facing front'), false, '0'],
  [named('前置摄像头', '后置摄像头', '后置广角'), false, '2'],
  [named('USB', 'HDMI'), false, '0'],
  [[], true, undefined],
])('chooses the camera with the requested direction (case %#)', (cameras, front, id) => {
  expect(chooseCamera(cameras, front)?.deviceId).toBe(id);
});

test('uses the back camera in the next room if the user had chosen it', async () => {
  const enumerateDevices = async () => named('front', 'back');
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices, addEventListener() {} } });
  const devices = new MediaDevices(new AbortController().signal);
  devices.keepCamera({ isFrontCamera: signal(false), chosenCamera: signal(undefined) });
  await vi.waitFor(() => expect(devices.videoInput.value?.label).toBe('back'));
  vi.unstubAllGlobals();
});

test.each([
  [named('front', 'back wide', 'back'), '0', '1'],
  [named('front', 'back wide', 'back'), '2', '0'],
  [named('USB', 'HDMI', 'IP'), '1', '2'],
  [named('USB', 'HDMI', 'IP'), '2', '0'],
  [named('USB'), '0', undefined],
])('switches to a camera in the other direction, or to the next one (case %#)', (cameras, current, id) => {
  expect(nextCamera(cameras, current)?.deviceId).toBe(id);
});

test.each([
  ['bluetooth', ['Built-in', 'Wired headset', 'Bluetooth headset'], '2'],
  ['speaker', ['Built-in', 'Wired headset', 'Bluetooth headset'], '1'],
  ['speaker', ['Built-in', 'Bluetooth'], '0'],
])('while the audio output is %s, chooses the headset of %j', (output, labels, id) => {
  expect(chooseMicrophone(named(...labels), outputs(output)[0])?.deviceId).toBe(id);
});

test.each([
  ['Bluetooth A2DP', 'bluetooth', 'bluetooth'],
  ['SPEAKER', 'speaker', 'speaker'],
  ['headphones', 'headset', undefined],
  ['wired headset', 'headset', 'headset'],
  ['something else', 'receiver', 'earpiece'],
  ['bluetooth car', 'bluetooth', 'bluetooth car'],
])('finds the audio output that the platform calls "%s"', (name, type, id) => {
  const route = routeOf(name, outputs('speaker', 'earpiece', 'headset', 'bluetooth car', 'bluetooth'));
  expect([route.type, route.output?.deviceId]).toEqual([type, id]);
});
