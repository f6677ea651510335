import { expect, test, vi } from 'vitest';
import { mediaDevices } from './devices';
import * as sound from './sound';

test('the sound goes to the headset that is there now, and to the speaker when there is none', async () => {
  const plugIn = (...ids: string[]) => {
    const headsets = ids.map((deviceId) => ({ deviceId, kind: 'audiooutput', label: 'Bluetooth headset' }));
    vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => headsets } });
    return mediaDevices.enumerateDevices();
  };
  const playThrough = vi.spyOn(sound, 'playThrough');
  await plugIn('old');
  const [headset] = await plugIn('new');
  await mediaDevices.selectAudioOutput(headset!.deviceId);
  expect(playThrough).toHaveBeenLastCalledWith('new');
  expect(await mediaDevices.selectedAudioOutput()).toBe('bluetooth');
  await plugIn();
  expect(playThrough).toHaveBeenLastCalledWith('');
  expect(await mediaDevices.selectedAudioOutput()).toBe('speaker');
});
