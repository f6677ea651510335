import { batch, computed, signal } from '@preact/signals';
import { Attempts } from '../core/abortSignals';
import { logger } from '../core/log';
import { mediaDevices } from '../platform/web/devices';

const log = logger('MediaDevices');

export type AudioDeviceType = 'bluetooth' | 'headset' | 'receiver' | 'speaker';
export type Device = Pick<MediaDeviceInfo, 'deviceId' | 'kind' | 'label'>;

/**
 * The kinds of audio output. `name` is a part of the name that the platform gives the current output, and `id` a part
 * of the output's device id.
 */
const routes: [name: string, type: AudioDeviceType, id: string][] = [
  ['bluetooth', 'bluetooth', 'bluetooth'],
  ['speaker', 'speaker', 'speaker'],
  ['headphones', 'headset', 'headphones'],
  ['headset', 'headset', 'headset'],
  ['', 'receiver', 'earpiece'],
];
const includesAny = (text: string, ...words: string[]) =>
  words.some((word) => text.toLowerCase().includes(word));
const last = <T>(list: readonly T[]) => list[list.length - 1];

/** Returns the direction of a camera if its label contains it. */
const directionOf = ({ label }: Device) =>
  includesAny(label, 'front', '前置') ? 'front' : includesAny(label, 'back', '后置') ? 'back' : undefined;

export function chooseCamera(cameras: readonly Device[], front: boolean): Device | undefined {
  const side = front ? 'front' : 'back';
  return last(cameras.filter((camera) => directionOf(camera) === side)) ?? cameras[0];
}

/** Returns the camera to switch to: the first in the other direction, or else the next one in the list. */
export function nextCamera(cameras: readonly Device[], current?: string): Device | undefined {
  const at = cameras.findIndex(({ deviceId }) => deviceId === current);
  const others = [...cameras.slice(at + 1), ...cameras.slice(0, Math.max(0, at))];
  const side = cameras[at] && directionOf(cameras[at]);
  return (side && others.find((camera) => directionOf(camera) && directionOf(camera) !== side)) || others[0];
}

/** Prefers a headset's microphone. A Bluetooth one is used only while the audio output is Bluetooth as well. */
export function chooseMicrophone(inputs: readonly Device[], output?: Device): Device | undefined {
  const bluetooth = includesAny(output?.deviceId ?? '', 'bluetooth')
    ? inputs.filter(({ label }) => includesAny(label, 'bluetooth'))
    : [];
  const wired = inputs.filter(
    ({ label }) => !includesAny(label, 'bluetooth') && includesAny(label, 'headset', 'wired'),
  );
  return last(bluetooth) ?? last(wired) ?? inputs[0];
}

/** Finds the current audio output by the name that the platform gives it. */
export function routeOf(name: string, outputs: readonly Device[]) {
  const [, type, id] = routes.find(([part]) => includesAny(name, part)) as (typeof routes)[number];
  const named = outputs.find(({ deviceId }) => deviceId === name);
  return { type, output: named ?? last(outputs.filter(({ deviceId }) => includesAny(deviceId, id))) };
}

const nameOf = (device: () => Device | undefined) => computed(() => device()?.label || '-');

/** The cameras, microphones and audio outputs of this device, and which of them are used. */
export class MediaDevices {
  readonly isFrontCamera = signal(true);
  /**
   * The id of the camera that the user has switched to. `isFrontCamera` isn't enough to find it, because on many devices
   * the labels don't say which camera is at the front.
   */
  readonly chosenCamera = signal<string | undefined>(undefined);
  readonly #devices = signal<readonly Device[]>([]);
  /** The platform's name for the current output. */
  readonly #output = signal<string | undefined>(undefined);
  readonly #reads: Attempts;

  readonly audioInputs = this.#ofKind('audioinput');
  readonly audioOutputs = this.#ofKind('audiooutput');
  readonly videoInputs = this.#ofKind('videoinput');
  readonly #route = computed(() => routeOf(this.#output.value ?? '', this.audioOutputs.value));
  readonly audioOutputType = computed(() => this.#route.value.type);
  readonly otherAudioOutputs = computed(() =>
    this.audioOutputs.value.filter((output) => output !== this.#route.value.output),
  );
  readonly audioInput = computed(() => chooseMicrophone(this.audioInputs.value, this.#route.value.output));
  readonly videoInput = computed(
    () =>
      this.videoInputs.value.find(({ deviceId }) => deviceId === this.chosenCamera.value) ??
      chooseCamera(this.videoInputs.value, this.isFrontCamera.value),
  );
  readonly #audioInputName = nameOf(() => this.audioInput.value);
  readonly #audioOutputName = nameOf(() => this.#route.value.output);
  readonly #videoInputName = nameOf(() => this.videoInput.value);
  /** The names of the used devices, as the service expects them. Changes only if one of them does. */
  readonly names = computed(() => ({
    audio_input: this.#audioInputName.value,
    audio_output: this.#audioOutputName.value,
    video_input: this.#videoInputName.value,
  }));

  constructor(abortSignal: AbortSignal) {
    this.#reads = new Attempts(abortSignal);
    mediaDevices.onChange(() => this.read(), abortSignal);
    this.read();
  }

  /** Reads the list of devices again. Browsers return labels only after a device was opened. */
  async read() {
    const abortSignal = this.#reads.next();
    const devices = await mediaDevices.enumerateDevices().catch(() => undefined);
    /** The output can change when a device is plugged in. */
    const output = await mediaDevices.selectedAudioOutput().catch(() => undefined);
    if (abortSignal.aborted) return;
    batch(() => {
      if (devices) this.#devices.value = devices;
      if (output !== undefined) this.#output.value = output;
    });
  }

  /** Takes over the camera of the previous room, so that the front camera isn't used unexpectedly. */
  keepCamera({ isFrontCamera, chosenCamera }: Pick<MediaDevices, 'isFrontCamera' | 'chosenCamera'>) {
    this.isFrontCamera.value = isFrontCamera.value;
    this.chosenCamera.value = chosenCamera.value;
  }

  setLoudSpeakerStatus = (on: boolean) => this.#change(mediaDevices.setSpeakerphoneOn(on));
  setAudioDeviceByDeviceId = (deviceId: string) => this.#change(mediaDevices.selectAudioOutput(deviceId));

  async #change(changing: Promise<void>) {
    await changing.catch((error) => log.warning(`could not change the audio output: ${error}`));
    await this.read();
  }

  #ofKind(kind: Device['kind']) {
    return computed(() => {
      const ids = new Set<string>();
      return this.#devices.value.filter(
        (device) => device.kind === kind && !ids.has(device.deviceId) && ids.add(device.deviceId),
      );
    });
  }
}
