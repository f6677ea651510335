import { Events } from '../../core/Events';
import { hostChannel } from '../../host/channels';
import { setAudioOutput } from './sound';

type Device = Pick<MediaDeviceInfo, 'deviceId' | 'kind' | 'label'>;

/** The browser's device ids of the audio outputs, by the ids that `outputId` returns. */
const outputs = new Map<string, string>();
const BUILT_IN = ['speaker', 'earpiece'];
let selectedOutput = 'speaker';

/** Without a host app, the application chooses one of the browser's outputs. */
const route = hostChannel('audioRoute', {
  selectedAudioOutput: () => selectedOutput,
  enableSpeakerphone({ enable }) {
    selectedOutput = enable ? 'speaker' : 'earpiece';
  },
  async selectAudioOutput({ deviceId }) {
    await setAudioOutput(outputs.get(deviceId) ?? '');
    selectedOutput = deviceId;
  },
});

const changes = new Events<{ routeChanged: undefined }>();
route.on('routeChanged', () => changes.emit('routeChanged'));

/** Returns an id that names the type of the output. The browser's ids don't: they are "default" or random. */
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
    const browserDevices = devices.map(({ deviceId, kind, label: name }) => {
      // Chromium calls the built-in microphone of a phone "Headset earpiece", so it would count as a headset.
      const label = name.replace('Headset earpiece', 'Earpiece');
      const device = { deviceId, kind, label };
      if (kind !== 'audiooutput') return device;
      const id = outputId(device);
      if (!outputs.has(id)) outputs.set(id, deviceId);
      return { ...device, deviceId: id };
    });
    // The browser doesn't switch to the speaker by itself when the headset is disconnected.
    if (!BUILT_IN.includes(selectedOutput) && !outputs.has(selectedOutput)) {
      selectedOutput = 'speaker';
      await setAudioOutput('');
    }
    const outputsOfHostApp = await route.call('getAudioOutputs').catch(() => undefined);
    if (!outputsOfHostApp) return browserDevices;
    const inputs = browserDevices.filter(({ kind }) => kind !== 'audiooutput');
    return [...inputs, ...outputsOfHostApp.map((output) => ({ ...output, kind: 'audiooutput' as const }))];
  },

  onChange(listener: () => void, abortSignal: AbortSignal) {
    changes.on('routeChanged', listener, abortSignal);
    // Undefined on pages without TLS and in some web views. Users can still listen there.
    navigator.mediaDevices?.addEventListener('devicechange', listener, { signal: abortSignal });
  },

  /** Returns the id of the current output. */
  selectedAudioOutput: () => route.call('selectedAudioOutput'),
  setSpeakerphoneOn: (enable: boolean) => route.call('enableSpeakerphone', { enable }),
  selectAudioOutput: (deviceId: string) => route.call('selectAudioOutput', { deviceId }),
};
