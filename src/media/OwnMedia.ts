import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { atEnd, ifWanted } from '../core/lifetime';
import { logger } from '../core/log';
import { queue } from '../core/queue';
import { failed, ok, type Result } from '../core/result';
import { executeInBackground } from '../platform/backgroundExecution';
import { capture } from '../platform/web/capture';
import type { Producer } from '../sfu/Producer';
import { type MediaDevices, nextCamera } from './MediaDevices';
import type { Notices } from './protocol';
import type { SignalClient } from './SignalClient';
import { UNANSWERED } from './SignalSocket';
import { cameraSize, endings, type Source, sources, unwatched, watched } from './sources';
import type { Transports } from './Transports';

const log = logger('OwnMedia');

/** Done, or the text to show. */
export type Outcome = Result<undefined, string>;
const done = ok(undefined);

/** One of the three things that a member can send. */
class Slot {
  readonly producer = signal<Producer | undefined>(undefined);
  /** What people press runs one after the other, so that the last press decides. */
  readonly inTurn = queue();
}

/** The own microphone, camera and share. Whatever is under way when `life` ends captures nothing. */
export class OwnMedia {
  readonly #slots = { mic: new Slot(), webcam: new Slot(), screen: new Slot() };
  readonly cmic: ReadonlySignal<Producer | undefined> = this.#slots.mic.producer;
  readonly cwebcam: ReadonlySignal<Producer | undefined> = this.#slots.webcam.producer;
  readonly cscreen: ReadonlySignal<Producer | undefined> = this.#slots.screen.producer;
  readonly isMyAudioMuted = computed(() => this.cmic.value?.paused.value ?? true);
  /** What is captured before the room is joined, until it is sent. */
  readonly #early = new Map<Source, { coming: Promise<MediaStreamTrack>; isCaptured: boolean }>();

  constructor(
    private signalClient: SignalClient,
    private transports: Transports,
    private devices: MediaDevices,
    private life: AbortSignal,
  ) {
    const audience = signal<Notices['subscribedStatus'] | undefined>(undefined);
    signalClient.events.on('subscribedStatus', (notice) => (audience.value = notice), life);
    signalClient.events.on('producerPaused', () => void this.muteMyAudio(), life);
    atEnd(
      life,
      effect(() => {
        const camera = this.cwebcam.value;
        if (!camera || camera.id !== audience.value?.producerId) return;
        const encoding = audience.value.subscribedStatus === 0 ? unwatched : watched;
        camera.setRtpEncodingParameters(encoding).catch((error) => log.warning(`camera encoding: ${error}`));
      }),
    );
  }

  /** Begins to capture what is on from the start. */
  prepare(source: Source) {
    if (this.#obstacle(source)) return;
    const early = { coming: source.capture(this.devices), isCaptured: false };
    this.#early.set(source, early);
    const take = (track: MediaStreamTrack) => {
      early.isCaptured = true;
      atEnd(this.life, () => track.stop());
    };
    early.coming.then(take, (error) => {
      log.warning(`${source.sending.source} is not there from the start: ${error}`);
      this.#early.delete(source);
    });
  }

  isComing = (source: Source) => this.#early.has(source);
  /** Whether it is there to be announced; what the person still has to allow is announced when it is sent. */
  isCaptured = (source: Source) => this.#early.get(source)?.isCaptured;

  unmuteMyAudio(): Promise<Outcome> {
    return this.#slots.mic.inTurn(async () => {
      const producer = this.cmic.value;
      if (!producer) return this.#open(sources.microphone);
      const told = await this.#tellMicrophone(producer, true);
      if (!told.ok) return failed('打开麦克风失败');
      producer.resume();
      return done;
    });
  }

  muteMyAudio(): Promise<Outcome> {
    return this.#slots.mic.inTurn(async () => {
      const producer = this.cmic.value;
      if (!producer) return failed('无麦克风设备');
      const told = await this.#tellMicrophone(producer, false);
      if (!told.ok) return failed('关闭麦克风失败');
      producer.pause();
      return done;
    });
  }

  unmuteMyVideo = () => this.#slots.webcam.inTurn(() => this.#open(sources.camera));
  muteMyVideo = () => this.#slots.webcam.inTurn(() => this.#close('webcam'));
  startShareScreen = () =>
    this.#slots.screen.inTurn(async () => {
      await executeInBackground(this.life);
      return this.#open(sources.screen);
    });
  /** Shares a picture that the person chooses, or what `capture` gives: the pictures of a whiteboard. */
  startShareImage = (capture: () => Promise<MediaStreamTrack> = sources.image.capture) =>
    this.#slots.screen.inTurn(() => this.#open({ ...sources.image, capture }));
  stopShare = () => this.#slots.screen.inTurn(() => this.#close('screen'));

  switchToNextCamera(): Promise<Outcome> {
    return this.#slots.webcam.inTurn(async () => {
      const camera = this.cwebcam.value;
      const { videoInputs, isFrontCamera } = this.devices;
      const next = camera && nextCamera(videoInputs.value, camera.track.value.getSettings().deviceId);
      if (!next) return failed('无法切换摄像头');
      /** A phone opens one camera at a time. */
      camera.track.value.stop();
      try {
        const coming = capture.camera({ ...cameraSize, deviceId: { exact: next.deviceId } });
        const track = await ifWanted(camera.signal, coming, (late) => late.stop());
        if (track) await camera.replaceTrack(track);
        isFrontCamera.value = !isFrontCamera.value;
        return done;
      } catch (error) {
        log.error(`switch of cameras: ${error}`);
        await this.#giveUp(camera);
        await this.#open(sources.camera);
        return failed('无法切换摄像头');
      }
    });
  }

  /** What was pressed while the line was cut may have reached the SFU, though its answer never came. */
  confirm() {
    for (const { producer, inTurn } of Object.values(this.#slots)) {
      void inTurn(async () => {
        const sent = producer.value;
        if (sent && (await this.#isForgotten(sent))) sent.close();
      });
    }
  }

  async #isForgotten(sent: Producer) {
    const answer =
      sent.source === 'mic'
        ? await this.#tellMicrophone(sent, !sent.paused.value)
        : await this.signalClient.request('getProducerStats', { producerId: sent.id });
    return !answer.ok && answer.error.code !== UNANSWERED;
  }

  #tellMicrophone({ id: producerId }: Producer, isOn: boolean) {
    const [method, audio_status] = isOn ? (['resumeProducer', 1] as const) : (['pauseProducer', 2] as const);
    const appData = { mediaStatus: { audio_type: 1, audio_status } } as const;
    return this.signalClient.request(method, { producerId, appData });
  }

  async #open(source: Source): Promise<Outcome> {
    const { sending: options, texts } = source;
    const slot = this.#slots[options.source].producer;
    if (slot.value?.appData === options.appData) return done;
    const { sending } = this.transports;
    if (this.life.aborted || !sending) return failed(texts.missing);
    const obstacle = this.#obstacle(source);
    if (obstacle) return failed(obstacle);
    try {
      const coming = this.#early.get(source)?.coming ?? source.capture(this.devices);
      this.#early.delete(source);
      const track = await ifWanted(this.life, coming, (late) => late.stop());
      if (!track) return failed(texts.failed);
      if (slot.value) await this.#giveUp(slot.value);
      const codec = track.kind === 'video' ? this.#vp9 : undefined;
      slot.value = await sending.produce({ ...options, track, codec });
      this.#watch(slot.value, source);
      void this.devices.read();
      return done;
    } catch (error) {
      log.error(`${options.source}: ${error}`);
      const { name } = error as Error;
      if (name === 'NotAllowedError') return failed(texts.refused);
      return failed(name === 'NotFoundError' ? texts.missing : texts.failed);
    }
  }

  get #vp9() {
    const { codecs } = this.transports.device.rtpCapabilities;
    return codecs.find(({ mimeType }) => /^video\/vp9$/i.test(mimeType));
  }

  /** What to say when this device cannot send such a source at all. */
  #obstacle({ sending: { source }, texts }: Source): string | undefined {
    const kind = source === 'mic' ? 'audio' : 'video';
    if (!this.transports.device.canProduce(kind)) return texts.missing;
    return kind === 'audio' || this.#vp9 ? undefined : texts.failed;
  }

  /** Keeps the slot true when the sending ends by itself: the source went away, or the transport broke. */
  #watch(producer: Producer, source: Source) {
    const slot = this.#slots[producer.source];
    const stop = effect(() => {
      producer.track.value.onended = () => slot.inTurn(() => this.#giveUp(producer));
    });
    atEnd(producer.signal, () => {
      stop();
      if (slot.producer.value === producer) slot.producer.value = undefined;
      const isBroken = this.transports.sending?.closed && !this.life.aborted;
      if (isBroken && !producer.paused.value) void slot.inTurn(() => this.#openAgain(source));
    });
  }

  /** Sends once more what a broken transport has cut off. A screen cannot be captured again without being asked for. */
  async #openAgain(source: Source) {
    if (source.sending.source === 'screen') return;
    const isThere = await this.transports.whenOpen('sending', this.life).catch(() => false);
    if (isThere) await this.#open(source);
  }

  /** Ends a producer that has nothing to send any more. The SFU hears of it as soon as it can be reached. */
  async #giveUp(producer: Producer) {
    if (producer.signal.aborted) return;
    producer.close();
    const isUnheard = async () => {
      const answer = await this.#tellEnd(producer);
      return !answer.ok && answer.error.code === UNANSWERED;
    };
    while ((await isUnheard()) && (await clock.sleep(1000, this.life)));
  }

  async #close(source: Producer['source']): Promise<Outcome> {
    const producer = this.#slots[source].producer.value;
    if (!producer) return done;
    const answer = await this.#tellEnd(producer);
    /** Only the end of a share must be confirmed in so many words. */
    const status = answer.ok ? (answer.value.status ?? (source === 'screen' ? undefined : 0)) : undefined;
    if (status !== 0) return failed(endings[source].failed);
    producer.close();
    return done;
  }

  #tellEnd({ id: producerId, source }: Producer) {
    const { mediaStatus } = endings[source];
    return this.signalClient.request('closeProducer', { producerId, appData: { mediaStatus } });
  }
}
