import { Events } from '../../core/Events';
import { hostChannel } from '../../host/channels';
import { playThrough } from './sound';

type Device = Pick<MediaDeviceInfo, 'deviceId' | 'kind' | 'label'>;

/** The browser's own ids of the outputs, by the ids that tell where the sound goes. */
const outputs = new Map<string, string>();
/** They are there whatever is plugged in or pulled out. */
const BUILT_IN = ['speaker', 'earpiece'];
let selected = 'speaker';

/** The host routes the sound; a plain browser can only choose among its outputs. */
const route = hostChannel('audioRoute', {
  selectedAudioOutput: () => selected,
  enableSpeakerphone({ enable }) {
    selected = enable ? 'speaker' : 'earpiece';
  },
  async selectAudioOutput({ deviceId }) {
    await playThrough(outputs.get(deviceId) ?? '');
    selected = deviceId;
  },
});

const changes = new Events<{ routeChanged: undefined }>();
route.on('routeChanged', () => changes.emit('routeChanged'));

/** An output's id says what it is; the browser's is `default`, which inputs are called as well, or a number. */
function outputId({ deviceId, label }: Device): string {
  const name = label.toLowerCase();
  const kind = ['bluetooth', 'headphones', 'headset', 'earpiece', 'speaker'].find((word) =>
    name.includes(word),
  );
  return kind ?? (deviceId === 'default' || !deviceId ? 'speaker' : deviceId);
}

export const mediaDevices = {
  async enumerateDevices(): Promise<Device[]> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    outputs.clear();
    const named = devices.map(({ deviceId, kind, label: name }) => {
      /** So Chromium calls a phone's own microphone, and whoever takes it for a headset has the sound sent to the ear. */
      const label = name.replace('Headset earpiece', 'Earpiece');
      const device = { deviceId, kind, label };
      if (kind !== 'audiooutput') return device;
      const id = outputId(device);
      if (!outputs.has(id)) outputs.set(id, deviceId);
      return { ...device, deviceId: id };
    });
    /** The browser would go on playing to a headset that was pulled out. */
    if (!BUILT_IN.includes(selected) && !outputs.has(selected)) {
      selected = 'speaker';
      await playThrough('');
    }
    const ofHost = await route.call('getAudioOutputs').catch(() => undefined);
    if (!ofHost) return named;
    const others = named.filter(({ kind }) => kind !== 'audiooutput');
    return [...others, ...ofHost.map((output) => ({ ...output, kind: 'audiooutput' as const }))];
  },

  onChange(listener: () => void, abortSignal: AbortSignal) {
    changes.on('routeChanged', listener, abortSignal);
    navigator.mediaDevices.addEventListener('devicechange', listener, { signal: abortSignal });
  },

  /** The name of the output that the sound goes to now. */
  selectedAudioOutput: () => route.call('selectedAudioOutput'),
  setSpeakerphoneOn: (enable: boolean) => route.call('enableSpeakerphone', { enable }),
  selectAudioOutput: (deviceId: string) => route.call('selectAudioOutput', { deviceId }),
};
