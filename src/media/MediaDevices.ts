import { batch, computed, signal } from '@preact/signals';
import { Attempts } from '../core/abortSignals';
import { logger } from '../core/log';
import { mediaDevices } from '../platform/web/devices';

const log = logger('MediaDevices');

export type AudioDeviceType = 'bluetooth' | 'headset' | 'receiver' | 'speaker';
export type Device = Pick<MediaDeviceInfo, 'deviceId' | 'kind' | 'label'>;

/** What the name of the current output contains, what that means, and what the output's id contains then. */
const routes: [name: string, type: AudioDeviceType, id: string][] = [
  ['bluetooth', 'bluetooth', 'bluetooth'],
  ['speaker', 'speaker', 'speaker'],
  ['headphones', 'headset', 'headphones'],
  ['headset', 'headset', 'headset'],
  ['', 'receiver', 'earpiece'],
];
const has = (text: string, ...words: string[]) => words.some((word) => text.toLowerCase().includes(word));
const last = <T>(list: readonly T[]) => list[list.length - 1];

/** Which way a camera looks, as far as its label says. */
const facing = ({ label }: Device) =>
  has(label, 'front', '前置') ? 'front' : has(label, 'back', '后置') ? 'back' : undefined;

export function chooseCamera(cameras: readonly Device[], front: boolean): Device | undefined {
  const side = front ? 'front' : 'back';
  return last(cameras.filter((camera) => facing(camera) === side)) ?? cameras[0];
}

/** The one to switch to: on the other side if the labels tell, else the next of the list. */
export function nextCamera(cameras: readonly Device[], current?: string): Device | undefined {
  const at = cameras.findIndex(({ deviceId }) => deviceId === current);
  const others = [...cameras.slice(at + 1), ...cameras.slice(0, Math.max(0, at))];
  const side = cameras[at] && facing(cameras[at]);
  return (side && others.find((camera) => facing(camera) && facing(camera) !== side)) || others[0];
}

/** The headset that people wear comes first; a bluetooth one only while the sound goes there as well. */
export function chooseMicrophone(inputs: readonly Device[], output?: Device): Device | undefined {
  const bluetooth = has(output?.deviceId ?? '', 'bluetooth')
    ? inputs.filter(({ label }) => has(label, 'bluetooth'))
    : [];
  const wired = inputs.filter(({ label }) => !has(label, 'bluetooth') && has(label, 'headset', 'wired'));
  return last(bluetooth) ?? last(wired) ?? inputs[0];
}

/** Where the sound goes, by the name that the platform gives its current output. */
export function routeOf(name: string, outputs: readonly Device[]) {
  const [, type, id] = routes.find(([part]) => has(name, part)) as (typeof routes)[number];
  const named = outputs.find(({ deviceId }) => deviceId === name);
  return { type, output: named ?? last(outputs.filter(({ deviceId }) => has(deviceId, id))) };
}

const nameOf = (device: () => Device | undefined) => computed(() => device()?.label || '-');

/** The cameras, microphones and outputs of this device, and which of them are used. */
export class MediaDevices {
  readonly isFrontCamera = signal(true);
  /** The camera that the person has switched to: on many devices it looks no way in particular. */
  readonly chosenCamera = signal<string | undefined>(undefined);
  readonly #devices = signal<readonly Device[]>([]);
  /** The platform's name for the current output. */
  readonly #output = signal<string | undefined>(undefined);
  readonly #readings: Attempts;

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
  /** The names of what is used, as the service wants to know them: changes with them only. */
  readonly names = computed(() => ({
    audio_input: this.#audioInputName.value,
    audio_output: this.#audioOutputName.value,
    video_input: this.#videoInputName.value,
  }));

  constructor(abortSignal: AbortSignal) {
    this.#readings = new Attempts(abortSignal);
    mediaDevices.onChange(() => this.read(), abortSignal);
    this.read();
  }

  /** Asks the platform again. A browser names no devices before the first of them was used. */
  async read() {
    const wanted = this.#readings.next();
    const devices = await mediaDevices.enumerateDevices().catch(() => undefined);
    /** It changes with what is plugged in. */
    const output = await mediaDevices.selectedAudioOutput().catch(() => undefined);
    if (wanted.aborted) return;
    batch(() => {
      if (devices) this.#devices.value = devices;
      if (output !== undefined) this.#output.value = output;
    });
  }

  /** Whoever goes from room to room shows what they have shown before, and not suddenly their face. */
  keepCamera({ isFrontCamera, chosenCamera }: Pick<MediaDevices, 'isFrontCamera' | 'chosenCamera'>) {
    this.isFrontCamera.value = isFrontCamera.value;
    this.chosenCamera.value = chosenCamera.value;
  }

  setLoudSpeakerStatus = (on: boolean) => this.#change(mediaDevices.setSpeakerphoneOn(on));
  setAudioDeviceByDeviceId = (deviceId: string) => this.#change(mediaDevices.selectAudioOutput(deviceId));

  async #change(coming: Promise<void>) {
    await coming.catch((error) => log.warning(`output: ${error}`));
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
