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
import { off } from './protocol';
import type { SignalClient } from './SignalClient';
import { NO_RESPONSE } from './SignalSocket';
import { cameraSize, pictures, type Source, sources } from './sources';
import type { Transports } from './Transports';
import { lowerUnwatchedCamera } from './unwatched';

const log = logger('OwnMedia');

/** A device that has worked for so long is no broken one. */
const STABLE_AFTER_MS = 3000;
/** One outage may follow another. A connection that breaks more often does so for what it is to carry. */
const MAX_ATTEMPTS = 5;
const REFUSAL_DELAY_MS = 1000;
const BACKGROUND_TIMEOUT_MS = 10_000;

/** Done, or the text to show. */
export type Outcome = Result<undefined, string>;
const done = ok(undefined);

/**
 * The own microphone, camera and share. What is switched off is off at once, whatever the SFU says, which hears of it
 * as soon as it can. Whatever is under way when `abortSignal` aborts captures nothing.
 */
export class OwnMedia {
  readonly #slots = { mic: new ProducerSlot(), webcam: new ProducerSlot(), screen: new ProducerSlot() };
  readonly cmic: ReadonlySignal<Producer | undefined> = this.#slots.mic.producer;
  readonly cwebcam: ReadonlySignal<Producer | undefined> = this.#slots.webcam.producer;
  readonly cscreen: ReadonlySignal<Producer | undefined> = this.#slots.screen.producer;
  /** The system has taken the microphone away for a while, as for a phone call. */
  readonly #isMicTaken = signal(false);
  readonly isMyAudioMuted = computed(() => !this.#slots.mic.isOn.value || this.#isMicTaken.value);
  /** What is on, or will be as soon as it can: off is what the person can want next. */
  readonly wanted = {
    mic: this.#slots.mic.isWanted,
    webcam: this.#slots.webcam.isWanted,
    screen: this.#slots.screen.isWanted,
  };
  /** `lost`: something went off that nobody has switched off, and could not be opened again; the text says so. */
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
      const look = () => {
        this.#isMicTaken.value = track?.muted === true;
      };
      look();
      if (track) track.onmute = track.onunmute = look;
    });
    onAbort(abortSignal, () => {
      stop();
      for (const slot of Object.values(this.#slots)) slot.switchOff();
    });
  }

  /** Begins to capture what is on from the start. */
  prepare(source: Source) {
    if (!this.#unsupportedReason(source))
      this.#early.begin(source, this.#slots[source.sending.source].switchOn());
  }

  /** Whether others can be told that it is on; what the person still has to allow is announced when it is sent. */
  announce(source: Source): boolean {
    const slot = this.#slots[source.sending.source];
    slot.isAnnounced = this.#early.has(source) ? this.#early.isSure(source) : slot.isWanted.value;
    return slot.isAnnounced;
  }

  /** Sends what was prepared. What others were told of and doesn't come is taken back. */
  async publishPrepared(source: Source, isAnnounced = this.#slots[source.sending.source].isAnnounced) {
    if (this.#early.has(source)) {
      const outcome = await this.#switchOn(source);
      const { refused, missing } = source.texts;
      if (!outcome.ok && ![refused, missing].includes(outcome.error)) await this.#openAgain(source, false);
    }
    if (!isAnnounced) return;
    const { captureQueue } = this.#slots[source.sending.source];
    for (let pause = 500; pause < MAX_RETRY_DELAY_MS; pause *= 2) {
      try {
        /** What is said on a dead line is no try. */
        await this.transports.whenOpen('sending', this.abortSignal, MAX_OUTAGE_MS);
        return await captureQueue(() => this.#retractAnnouncement(source));
      } catch (error) {
        log.warning(`${source.sending.source} is still announced: ${error}`);
      }
      if (!(await clock.sleep(pause, this.abortSignal))) return;
    }
  }

  unmuteMyAudio(): Promise<Outcome> {
    const slot = this.#slots.mic;
    return this.#whileWanted(slot, async (wanted) => {
      const producer = this.cmic.value;
      if (!producer) return this.#open(sources.microphone, wanted);
      const { id: producerId } = producer;
      const appData = { mediaStatus: sources.microphone.sending.appData.mediaStatus };
      const answer = await slot.signalQueue(async () => {
        if (wanted.aborted) return ok({});
        slot.isAnnounced = true;
        const answer = await this.signalClient.request('resumeProducer', { producerId, appData });
        if (answer.ok && !wanted.aborted) producer.resume();
        return answer;
      });
      if (answer.ok && !producer.closed) return done;
      if (!answer.ok && answer.error.code === NO_RESPONSE) {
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
    if (!producer) return wasWanted ? done : failed('无麦克风设备');
    producer.pause();
    void this.#reportOff(producer);
    return done;
  }

  unmuteMyVideo = () => this.#switchOn(sources.camera);
  muteMyVideo = () => this.#switchOff('webcam');
  startShareScreen = () => this.#switchOn(sources.screen);
  /** Shares the pictures that `capture` gives as long as they are `wanted`, such as those of a whiteboard. */
  startShareImage = (capture: (wanted: AbortSignal) => Promise<MediaStreamTrack>) =>
    this.#switchOn({ ...pictures, capture: (_, wanted) => capture(wanted) });
  stopShare = () => this.#switchOff('screen');

  switchToNextCamera(): Promise<Outcome> {
    const slot = this.#slots.webcam;
    return this.#whileWanted(slot, async (wanted) => {
      const camera = this.cwebcam.value;
      const { videoInputs, isFrontCamera, chosenCamera } = this.devices;
      const next = camera && nextCamera(videoInputs.value, camera.track.value.getSettings().deviceId);
      if (!next) return failed('无法切换摄像头');
      /** A phone opens one camera at a time. */
      camera.track.value.stop();
      try {
        const coming = capture.camera(cameraSize, next.deviceId);
        const track = await unlessAborted(wanted, coming, (late) => late.stop());
        if (track) await camera.replaceTrack(track);
      } catch (error) {
        log.error(`cannot switch to the other camera: ${error}`);
        slot.close();
        await this.#open(sources.camera, wanted);
        return failed('无法切换摄像头');
      }
      isFrontCamera.value = !isFrontCamera.value;
      chosenCamera.value = next.deviceId;
      return done;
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

  /** Switches on. Whoever has switched off again meanwhile needs no word of how that went. */
  async #whileWanted(slot: ProducerSlot, open: (wanted: AbortSignal) => Promise<Outcome>): Promise<Outcome> {
    const wanted = slot.switchOn();
    const outcome = await slot.captureQueue(() => open(wanted));
    if (wanted.aborted) return done;
    if (!slot.isOn.value) slot.switchOff();
    return outcome;
  }

  async #switchOff(source: Producer['source']): Promise<Outcome> {
    this.#slots[source].switchOff();
    this.#slots[source].close();
    return done;
  }

  /** Captures and sends, as long as it is `wanted`. */
  async #open(source: Source, wanted: AbortSignal): Promise<Outcome> {
    const { sending: options, texts } = source;
    const slot = this.#slots[options.source];
    if (wanted.aborted || slot.producer.value?.appData === options.appData) return done;
    const { sending } = this.transports;
    if (this.abortSignal.aborted || !sending) return failed(texts.missing);
    const obstacle = this.#unsupportedReason(source);
    if (obstacle) return failed(obstacle);
    if (!this.signalClient.connected.value) return failed(texts.failed);
    try {
      const coming = this.#early.take(source) ?? source.capture(this.devices, wanted);
      const track = await unlessAborted(wanted, coming, (late) => late?.stop());
      if (!track) return done;
      slot.close();
      /** Nobody sees or hears what the buttons don't show yet. */
      track.enabled = false;
      const stop = () => track.stop();
      wanted.addEventListener('abort', stop);
      const codec = track.kind === 'video' ? this.#vp9 : undefined;
      await slot.signalQueue(async () => {
        if (wanted.aborted) return;
        slot.isAnnounced = true;
        const producer = await sending.produce({ ...options, track, codec });
        this.#watch(producer, source);
        if (producer.closed) return;
        producer.resume();
        slot.producer.value = producer;
      });
      wanted.removeEventListener('abort', stop);
      void this.devices.read();
      return slot.producer.value ? done : failed(texts.failed);
    } catch (error) {
      log.error(`${options.source}: ${error}`);
      const { name } = error as Error;
      if (name === 'NotAllowedError') return failed(texts.refused);
      return failed(name === 'NotFoundError' ? texts.missing : texts.failed);
    }
  }

  /** The SFU hears of what is on or off only together with something that is sent: here that is nothing. */
  async #retractAnnouncement({ sending: { source, appData } }: Source) {
    const { sending } = this.transports;
    if (this.#slots[source].producer.value || !sending) return;
    const track = endedTrack(source === 'mic' ? 'audio' : 'video');
    const producer = await sending.produce({
      track,
      source,
      appData: { ...appData, mediaStatus: off[source] },
    });
    producer.close();
    void this.#reportOff(producer);
  }

  get #vp9() {
    const { codecs } = this.transports.device.rtpCapabilities;
    return codecs.find(({ mimeType }) => /^video\/vp9$/i.test(mimeType));
  }

  /** What to say when this device cannot send such a source at all. */
  #unsupportedReason({ sending: { source }, texts }: Source): string | undefined {
    const kind = source === 'mic' ? 'audio' : 'video';
    if (!this.transports.device.canProduce(kind)) return texts.missing;
    return kind === 'audio' || this.#vp9 ? undefined : texts.failed;
  }

  /**
   * Follows a producer until it ends, and reports that to the SFU. The only place where a device is opened again: if its
   * producer ended although the user still wants it, because it was unplugged or the connection was lost.
   */
  #watch(producer: Producer, source: Source) {
    const slot = this.#slots[producer.source];
    const openedAt = clock.elapsed();
    let isUnplugged = false;
    const stop = effect(() => {
      const track = producer.track.value;
      const end = () => {
        /** The browser has its own button for ending a share. */
        if (source.isChosen) slot.switchOff();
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
      const again = source.isChosen ? keep(source, producer, slot, anySignal(wanted, opened.signal)) : source;
      void this.#openAgain(again, isHopeless).then(() => opened.abort());
    });
  }

  /** Sends once more what was cut off, from another device if need be; what is `givenUp` the person has to open anew. */
  async #openAgain(source: Source, givenUp: boolean) {
    const outcome = await this.#whileWanted(this.#slots[source.sending.source], async (wanted) => {
      for (let tries = givenUp ? 0 : MAX_ATTEMPTS; tries > 0; tries--) {
        const coming = this.transports.whenOpen('sending', wanted, MAX_OUTAGE_MS);
        const sending = await coming.catch(() => undefined);
        if (!sending) break;
        const outcome = await this.#open(source, wanted);
        const isCutOff = sending.closed || !this.signalClient.connected.value;
        if (outcome.ok || (!isCutOff && outcome.error !== source.texts.failed)) return outcome;
        /** An SFU that has only just started may refuse at first. */
        if (!isCutOff && tries > 1) await clock.sleep(REFUSAL_DELAY_MS * 2 ** (MAX_ATTEMPTS - tries), wanted);
      }
      return failed('');
    });
    if (!outcome.ok) this.events.emit('lost', source.texts.lost);
  }

  #reportOff(producer: Producer) {
    return this.#slots[producer.source].reportOff(producer, this.signalClient, this.transports.membership);
  }
}

/** The same, captured already: what the person has chosen is not asked for again, until it is `opened`. */
function keep(source: Source, { track }: Producer, slot: ProducerSlot, abortSignal: AbortSignal): Source {
  const kept = track.value.clone();
  kept.onended = () => slot.switchOff();
  onAbort(abortSignal, () => kept.stop());
  return { ...source, capture: async () => kept.clone() };
}
