import { expect, test, vi } from 'vitest';
import { mediaDevices } from './devices';
import * as sound from './sound';

test('the sound goes to the headset that is there now, not to one of its kind that has gone', async () => {
  const plugIn = (deviceId: string) => {
    const headset = { deviceId, kind: 'audiooutput', label: 'Bluetooth headset' };
    vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => [headset] } });
    return mediaDevices.enumerateDevices();
  };
  const playThrough = vi.spyOn(sound, 'playThrough');
  await plugIn('old');
  const [headset] = await plugIn('new');
  await mediaDevices.selectAudioOutput(headset!.deviceId);
  expect(playThrough).toHaveBeenCalledWith('new');
});
