import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals';
import { anySignal, onAbort, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { logger } from '../core/log';
import { failed, ok, type Result } from '../core/result';
import { executeInBackground } from '../platform/backgroundExecution';
import { capture, endedTrack } from '../platform/web/capture';
import type { Producer } from '../sfu/Producer';
import { EarlyCaptures } from './EarlyCaptures';
import { type MediaDevices, nextCamera } from './MediaDevices';
import { MAX_OUTAGE_MS, MAX_RETRY_DELAY_MS, ProducerSlot } from './ProducerSlot';
import { offStatus } from './protocol';
import type { SignalClient } from './SignalClient';
import { NO_RESPONSE } from './SignalSocket';
import { cameraSize, imageShare, type Source, sources } from './sources';
import type { Transports } from './Transports';
import { lowerUnwatchedCamera } from './unwatched';

const log = logger('OwnMedia');

/** A device that ends earlier is probably broken, and isn't opened again. */
const STABLE_AFTER_MS = 3000;
/** How often a lost source is opened again. If the connection breaks each time, the source is probably the cause. */
const MAX_ATTEMPTS = 5;
const REJECTION_DELAY_MS = 1000;
const BACKGROUND_TIMEOUT_MS = 10_000;

/** Success, or the notice to show. */
export type Outcome = Result<undefined, string>;
const success = ok(undefined);

/**
 * The user's own microphone, camera and share. Switching off takes effect on the device at once, and the SFU is told as
 * soon as possible. After `abortSignal` is aborted, nothing is captured any more, also if a device was still being
 * opened.
 */
export class OwnMedia {
  readonly #slots = { mic: new ProducerSlot(), webcam: new ProducerSlot(), screen: new ProducerSlot() };
  readonly cmic: ReadonlySignal<Producer | undefined> = this.#slots.mic.producer;
  readonly cwebcam: ReadonlySignal<Producer | undefined> = this.#slots.webcam.producer;
  readonly cscreen: ReadonlySignal<Producer | undefined> = this.#slots.screen.producer;
  /** The system has muted the microphone for a while, for example during a phone call. */
  readonly #isMutedBySystem = signal(false);
  readonly isMyAudioMuted = computed(() => !this.#slots.mic.isOn.value || this.#isMutedBySystem.value);
  /** Whether the user wants each source on. It may still be opening. The next press of its button switches it off. */
  readonly wanted = {
    mic: this.#slots.mic.isWanted,
    webcam: this.#slots.webcam.isWanted,
    screen: this.#slots.screen.isWanted,
  };
  /** `lost`: a source ended by itself and couldn't be opened again. The value is the notice to show. */
  readonly events = new Events<{ lost: string }>();
  readonly #early: EarlyCaptures;

  constructor(
    private signalClient: SignalClient,
    private transports: Transports,
    private devices: MediaDevices,
    private abortSignal: AbortSignal,
  ) {
    this.#early = new EarlyCaptures(devices);
    signalClient.events.on('producerPaused', () => void this.muteMyAudio(), abortSignal);
    lowerUnwatchedCamera(signalClient, this.cwebcam, abortSignal);
    const stop = effect(() => {
      const track = this.cmic.value?.track.value;
      const update = () => {
        this.#isMutedBySystem.value = track?.muted === true;
      };
      update();
      if (track) track.onmute = track.onunmute = update;
    });
    onAbort(abortSignal, () => {
      stop();
      for (const slot of Object.values(this.#slots)) slot.switchOff();
    });
  }

  /** Starts to open a source that shall be on when the user enters the room. */
  prepare(source: Source) {
    if (!this.#unsupportedReason(source))
      this.#early.begin(source, this.#slots[source.sending.source].switchOn());
  }

  /**
   * Returns whether the join request can say that a source is on. If the user still has to allow the device, others
   * learn that it is on when it is sent.
   */
  announce(source: Source): boolean {
    const slot = this.#slots[source.sending.source];
    slot.isAnnounced = this.#early.has(source) ? this.#early.willOpen(source) : slot.isWanted.value;
    return slot.isAnnounced;
  }

  /**
   * Sends a prepared source. If the join request said that it is on, and it can't be sent, tells others that it is off.
   */
  async publishPrepared(source: Source) {
    const { isAnnounced } = this.#slots[source.sending.source];
    if (this.#early.has(source)) {
      const outcome = await this.#switchOn(source);
      const { notAllowed, missing } = source.texts;
      if (!outcome.ok && ![notAllowed, missing].includes(outcome.error)) await this.#reopen(source, false);
    }
    if (isAnnounced) await this.retractAnnouncement(source);
  }

  /** Tells others that a source is off, if they were told that it is on and it isn't sent. */
  async retractAnnouncement(source: Source) {
    const { captureQueue } = this.#slots[source.sending.source];
    for (let delay = 500; delay < MAX_RETRY_DELAY_MS; delay *= 2) {
      try {
        /** An outage doesn't count as an attempt. */
        await this.transports.whenOpen('sending', this.abortSignal, MAX_OUTAGE_MS);
        return await captureQueue(() => this.#sendOffStatus(source));
      } catch (error) {
        log.warning(`could not tell the SFU that ${source.sending.source} is off: ${error}`);
      }
      if (!(await clock.sleep(delay, this.abortSignal))) return;
    }
  }

  unmuteMyAudio(): Promise<Outcome> {
    const slot = this.#slots.mic;
    return this.#whileWanted(slot, async (wanted) => {
      const producer = this.cmic.value;
      if (!producer) return this.#open(sources.microphone, wanted);
      const { id: producerId } = producer;
      const appData = { mediaStatus: sources.microphone.sending.appData.mediaStatus };
      const response = await slot.signalQueue(async () => {
        if (wanted.aborted) return ok({});
        slot.isAnnounced = true;
        const response = await this.signalClient.request('resumeProducer', { producerId, appData });
        if (response.ok && !wanted.aborted) producer.resume();
        return response;
      });
      if (response.ok && !producer.closed) return success;
      if (!response.ok && response.error.code === NO_RESPONSE) {
        /** The SFU may have resumed the producer all the same. */
        void this.#reportOff(producer);
        return failed('打开麦克风失败');
      }
      /** The microphone was unplugged during the request, or the SFU doesn't know this producer any more. */
      slot.close();
      return this.#open(sources.microphone, wanted);
    });
  }

  async muteMyAudio(): Promise<Outcome> {
    const slot = this.#slots.mic;
    const wasWanted = slot.isWanted.value;
    slot.switchOff();
    const producer = this.cmic.value;
    if (!producer) return wasWanted ? success : failed('无麦克风设备');
    producer.pause();
    void this.#reportOff(producer);
    return success;
  }

  unmuteMyVideo = () => this.#switchOn(sources.camera);
  muteMyVideo = () => this.#switchOff('webcam');
  startShareScreen = () => this.#switchOn(sources.screen);
  /** Shares a video track of images that the application draws, such as the whiteboard. */
  startShareImage = (capture: () => Promise<MediaStreamTrack>) => this.#switchOn({ ...imageShare, capture });
  stopShare = () => this.#switchOff('screen');

  switchToNextCamera(): Promise<Outcome> {
    const slot = this.#slots.webcam;
    return this.#whileWanted(slot, async (wanted) => {
      const camera = this.cwebcam.value;
      const { videoInputs, isFrontCamera, chosenCamera } = this.devices;
      const next = camera && nextCamera(videoInputs.value, camera.track.value.getSettings().deviceId);
      if (!next) return failed('无法切换摄像头');
      /** A phone can open only one camera at a time. */
      camera.track.value.stop();
      try {
        const capturing = capture.camera(cameraSize, next.deviceId);
        const track = await unlessAborted(wanted, capturing, (late) => late.stop());
        if (track) await camera.replaceTrack(track);
      } catch (error) {
        log.error(`cannot switch to the other camera: ${error}`);
        slot.close();
        await this.#open(sources.camera, wanted);
        return failed('无法切换摄像头');
      }
      isFrontCamera.value = !isFrontCamera.value;
      chosenCamera.value = next.deviceId;
      return success;
    });
  }

  #switchOn(source: Source): Promise<Outcome> {
    return this.#whileWanted(this.#slots[source.sending.source], async (wanted) => {
      if (source === sources.screen) {
        /** A host app that never responds must not keep the user from sharing. */
        const timeout = clock.sleep(BACKGROUND_TIMEOUT_MS, wanted);
        await Promise.race([executeInBackground(this.abortSignal), timeout]);
      }
      return this.#open(source, wanted);
    });
  }

  /**
   * Runs `open` after earlier calls for the same source. If the user switches the source off meanwhile, a failure isn't
   * reported.
   */
  async #whileWanted(slot: ProducerSlot, open: (wanted: AbortSignal) => Promise<Outcome>): Promise<Outcome> {
    const wanted = slot.switchOn();
    const outcome = await slot.captureQueue(() => open(wanted));
    if (wanted.aborted) return success;
    if (!slot.isOn.value) slot.switchOff();
    return outcome;
  }

  async #switchOff(source: Producer['source']): Promise<Outcome> {
    this.#slots[source].switchOff();
    this.#slots[source].close();
    return success;
  }

  /** Captures and sends a source, unless `wanted` is aborted. */
  async #open(source: Source, wanted: AbortSignal): Promise<Outcome> {
    const { sending: options, texts } = source;
    const slot = this.#slots[options.source];
    if (wanted.aborted || slot.producer.value?.appData === options.appData) return success;
    const { sending } = this.transports;
    if (this.abortSignal.aborted || !sending) return failed(texts.missing);
    const unsupported = this.#unsupportedReason(source);
    if (unsupported) return failed(unsupported);
    if (!this.signalClient.connected.value) return failed(texts.failed);
    try {
      const capturing = this.#early.take(source) ?? source.capture(this.devices);
      const track = await unlessAborted(wanted, capturing, (late) => late?.stop());
      if (!track) return success;
      slot.close();
      /** Sends nothing until the button shows that the source is on. */
      track.enabled = false;
      const stop = () => track.stop();
      wanted.addEventListener('abort', stop);
      const codec = track.kind === 'video' ? this.#vp9 : undefined;
      await slot.signalQueue(async () => {
        if (wanted.aborted) return;
        slot.isAnnounced = true;
        const producer = await sending.produce({ ...options, track, codec });
        if (wanted.aborted) {
          /** Not passed to `#watch`, which would also end a share that the user has started meanwhile. */
          producer.close();
          return void this.#reportOff(producer);
        }
        this.#watch(producer, source);
        if (producer.closed) return;
        producer.resume();
        slot.producer.value = producer;
      });
      wanted.removeEventListener('abort', stop);
      void this.devices.read();
      return slot.producer.value ? success : failed(texts.failed);
    } catch (error) {
      log.error(`could not open ${options.source}: ${error}`);
      const { name } = error as Error;
      if (name === 'NotAllowedError') return failed(texts.notAllowed);
      return failed(name === 'NotFoundError' ? texts.missing : texts.failed);
    }
  }

  /** Tells others that a source is off. The SFU accepts that only for a producer, so this creates one without media. */
  async #sendOffStatus({ sending: { source, appData } }: Source) {
    const { sending } = this.transports;
    if (this.#slots[source].producer.value || !sending) return;
    const track = endedTrack(source === 'mic' ? 'audio' : 'video');
    const producer = await sending.produce({
      track,
      source,
      appData: { ...appData, mediaStatus: offStatus[source] },
    });
    producer.close();
    void this.#reportOff(producer);
  }

  get #vp9() {
    const { codecs } = this.transports.device.rtpCapabilities;
    return codecs.find(({ mimeType }) => /^video\/vp9$/i.test(mimeType));
  }

  /** Returns the notice to show if this device can't send the source at all. */
  #unsupportedReason({ sending: { source }, texts }: Source): string | undefined {
    const kind = source === 'mic' ? 'audio' : 'video';
    if (!this.transports.device.canProduce(kind)) return texts.missing;
    return kind === 'audio' || this.#vp9 ? undefined : texts.failed;
  }

  /**
   * Watches a producer until it ends, and reports the end to the SFU. If the user still wants the source, opens it
   * again. Example: the device was unplugged, or the connection was lost.
   */
  #watch(producer: Producer, source: Source) {
    const slot = this.#slots[producer.source];
    const openedAt = clock.elapsed();
    let isUnplugged = false;
    const stop = effect(() => {
      const track = producer.track.value;
      const end = () => {
        /** The browser has its own button for ending a share. */
        if (source.isChosenByUser) slot.switchOff();
        else isUnplugged = true;
        producer.close();
      };
      track.onended = end;
      /** The event came before this listener, such as during the request to the SFU. */
      if (track.readyState === 'ended') untracked(end);
    });
    onAbort(producer.signal, () => {
      stop();
      const wasSent = slot.producer.value === producer;
      if (wasSent) slot.producer.value = undefined;
      if (this.abortSignal.aborted) return;
      void this.#reportOff(producer);
      if (!wasSent || !slot.isWanted.value || producer.paused.value) return;
      const wanted = slot.restart();
      /** A device that ended so soon would probably end again. */
      const isHopeless = isUnplugged && clock.elapsed() - openedAt < STABLE_AFTER_MS;
      const opened = new AbortController();
      const restoredSource = source.isChosenByUser
        ? withKeptTrack(source, producer, slot, anySignal(wanted, opened.signal))
        : source;
      void this.#reopen(restoredSource, isHopeless).then(() => opened.abort());
    });
  }

  /** Opens a lost source again, also with another device. If that fails, or `isHopeless`, emits `lost`. */
  async #reopen(source: Source, isHopeless: boolean) {
    const outcome = await this.#whileWanted(this.#slots[source.sending.source], async (wanted) => {
      for (let attempt = isHopeless ? MAX_ATTEMPTS : 0; attempt < MAX_ATTEMPTS; attempt++) {
        const transport = this.transports.whenOpen('sending', wanted, MAX_OUTAGE_MS);
        const sending = await transport.catch(() => undefined);
        if (!sending) break;
        const outcome = await this.#open(source, wanted);
        const isDisconnected = sending.closed || !this.signalClient.connected.value;
        if (outcome.ok || (!isDisconnected && outcome.error !== source.texts.failed)) return outcome;
        /** An SFU that has just restarted may reject the first requests. */
        if (!isDisconnected && attempt < MAX_ATTEMPTS - 1)
          await clock.sleep(REJECTION_DELAY_MS * 2 ** attempt, wanted);
      }
      return failed('');
    });
    if (!outcome.ok) this.events.emit('lost', source.texts.lost);
  }

  #reportOff(producer: Producer) {
    return this.#slots[producer.source].reportOff(producer, this.signalClient, this.transports.membership);
  }
}

/**
 * Returns a source that sends a copy of a lost producer's track, so that the user doesn't have to choose the screen
 * again. The copy is kept until `abortSignal` is aborted.
 */
function withKeptTrack(
  source: Source,
  { track }: Producer,
  slot: ProducerSlot,
  abortSignal: AbortSignal,
): Source {
  const keptTrack = track.value.clone();
  keptTrack.onended = () => slot.switchOff();
  onAbort(abortSignal, () => keptTrack.stop());
  return { ...source, capture: async () => keptTrack.clone() };
}
