import { expect, test, vi } from 'vitest';
import { hostChannel } from '../../host/channels';
import { mediaDevices } from './devices';
import * as sound from './sound';

test('plays through the connected headset, or through the speaker after it was disconnected', async () => {
  const plugIn = (...ids: string[]) => {
    const headsets = ids.map((deviceId) => ({ deviceId, kind: 'audiooutput', label: 'Bluetooth headset' }));
    vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => headsets } });
    return mediaDevices.enumerateDevices();
  };
  const setAudioOutput = vi.spyOn(sound, 'setAudioOutput');
  await plugIn('old');
  const [headset] = await plugIn('new');
  await mediaDevices.selectAudioOutput(headset!.deviceId);
  expect(setAudioOutput).toHaveBeenLastCalledWith('new');
  expect(await mediaDevices.selectedAudioOutput()).toBe('bluetooth');
  await plugIn();
  expect(setAudioOutput).toHaveBeenLastCalledWith('');
  expect(await mediaDevices.selectedAudioOutput()).toBe('speaker');
});

test("lists the host app's audio outputs instead of the web view's, and reports when they change", async () => {
  const named = { deviceId: '1', kind: 'audiooutput', label: 'Speakerphone' };
  const microphone = { deviceId: '2', kind: 'audioinput', label: 'Microphone' };
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => [named, microphone] } });
  const host = hostChannel('audioRoute');
  const output = { deviceId: 'bluetooth-7', label: '耳机' };
  host.substitutes.getAudioOutputs = () => [output];
  expect(await mediaDevices.enumerateDevices()).toEqual([microphone, { ...output, kind: 'audiooutput' }]);
  delete host.substitutes.getAudioOutputs;
  expect(await mediaDevices.enumerateDevices()).toHaveLength(2);

  vi.stubGlobal('navigator', {}); // as on a page without TLS
  const changed = vi.fn();
  const abortController = new AbortController();
  mediaDevices.onChange(changed, abortController.signal);
  host.emit('routeChanged');
  abortController.abort();
  host.emit('routeChanged');
  expect(changed).toHaveBeenCalledOnce();
});
