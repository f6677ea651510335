import { batch, computed, signal, untracked } from '@preact/signals';
import { DeviceStatus } from '../api/records/member';
import { onAbort, unlessAborted, whileTrue } from '../core/abortSignals';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { logger } from '../core/log';
import { executeInBackground } from '../platform/backgroundExecution';
import type { Consumer } from '../sfu/Consumer';
import type { Producer } from '../sfu/Producer';
import { writeRtpCapabilities } from '../sfu/records/rtp';
import { MediaDevices } from './MediaDevices';
import { OwnMedia } from './OwnMedia';
import { LeaveType } from './protocol';
import { RemoteMedia } from './RemoteMedia';
import { type JoinRequest, SignalClient } from './SignalClient';
import { type Source, sources } from './sources';
import { Transports } from './Transports';
import { RECONNECT_TIMEOUT_MS, waitFor, waitForRetry } from './waitFor';

const log = logger('Engine');

/** An SFU that still can't be reached after so long, when it is tried again, may have handed the room over to another. */
const RESUME_TIMEOUT_MS = 5000;
const RETRY_DELAY_MS = 8000;
const LEAVE_TIMEOUT_MS = 1000;
/** So long a line has to open then, and the media to come back on it. */
const ATTEMPT_TIMEOUT_MS = 4000;

export type ConnectionState = 'disconnected' | 'connecting' | 'connected' | 'reconnecting' | 'closed';

export interface JoinMeetingOptions {
  displayName: string;
  microphoneOn: boolean;
  cameraOn: boolean;
  /**
   * The whole signalling address of the room as it is now, for whom the SFU has forgotten; nothing if there is none, or
   * the person is out. `isClosed`: the SFU has just closed the room on a line that held.
   */
  findRoom: (isClosed: boolean) => Promise<string | undefined>;
}

/**
 * The media of one room, from `connect` to `leave`, however often the SFU loses this member meanwhile. Whatever it
 * opened ends with its `signal`, and so does what was still under way.
 */
export class Engine {
  /** Once `connect` was called, `disconnected` is the end: the room was not joined or is lost for good. */
  readonly connectionState = signal<ConnectionState>('disconnected');
  /** `reconnected`: the SFU may have missed what this side wanted meanwhile. */
  readonly events = new Events<{ reconnected: undefined }>();
  readonly #abortController = new AbortController();
  readonly signal = this.#abortController.signal;
  readonly signalClient = new SignalClient(this.signal);
  readonly #transports = new Transports(this.signalClient, this.signal);
  readonly devices = new MediaDevices(this.signal);
  readonly remote = new RemoteMedia(this.signalClient, this.#transports, this.signal);
  readonly own = new OwnMedia(this.signalClient, this.#transports, this.devices, this.signal);
  #options!: JoinMeetingOptions;
  /** Where the SFU may still know this member. */
  #url?: string;

  /** To come in anew they have left, which may have ended their membership. */
  hasLeftToRejoin = false;

  /** Joins the room at this signalling address. How that went is the connection's state. */
  async connect(url: string, options: JoinMeetingOptions): Promise<void> {
    if (this.signal.aborted) return;
    this.#options = options;
    this.connectionState.value = 'connecting';
    /** They may try once more, and tell the service when they don't. */
    const giveUp = () => this.#end('disconnected');
    const cancelTimeout = clock.after(30_000, giveUp, this.signal);
    window.addEventListener('pagehide', () => this.leave(LeaveType.leave), { signal: this.signal });
    this.#watch();
    const isIn = await this.#joinRoom(url, 30_000, () => {
      if (options.microphoneOn) this.own.prepare(sources.microphone);
      if (options.cameraOn) this.own.prepare(sources.camera);
    });
    cancelTimeout();
    if (!isIn) return giveUp();
    this.connectionState.value = 'connected';
    void executeInBackground(this.signal);
    if (this.#transports.sending) void this.devices.setLoudSpeakerStatus(true);
  }

  /** Comes into the same room anew although nothing seems lost. */
  rejoin() {
    if (this.connectionState.value !== 'connected') return;
    this.#url = undefined;
    this.signalClient.close();
  }

  /** Leaves the room and gives everything back at once. `status` tells the SFU why; without one it is not told. */
  leave(status?: LeaveType) {
    this.#end('closed', status);
  }

  changeDisplayName(displayName: string) {
    this.#options = { ...this.#options, displayName };
    return this.signalClient.request('changeDisplayName', { displayName });
  }

  /** How a stream fares here and at the SFU; nothing unless both can tell. */
  async getStats(stream: Producer | Consumer) {
    const [remote, local] = await Promise.all([
      'source' in stream
        ? this.signalClient.request('getProducerStats', { producerId: stream.id })
        : this.signalClient.request('getConsumerStats', { consumerId: stream.id }),
      stream.getStats().catch(() => undefined),
    ]);
    return remote.ok && local ? { local, remote: remote.value } : undefined;
  }

  #end(state: ConnectionState, status = 0) {
    if (this.signal.aborted) return;
    if (status) void this.signalClient.leave(status);
    const end = () => {
      this.connectionState.value = state;
      this.#abortController.abort();
    };
    untracked(() => batch(end));
  }

  /**
   * Comes into the room, for the first time or anew, with all that is wanted. `prepare` runs as soon as it is known what
   * can be sent.
   */
  async #joinRoom(url: string, ms: number, prepare = () => {}, mayLeave = true): Promise<boolean> {
    let isAsked = false;
    const isIn = await this.signalClient.connect(url, ms, async (request) => {
      await this.#transports.load(request);
      prepare();
      await this.#transports.open(request, () => {
        isAsked = true;
        return this.#requestJoin(request);
      });
    });
    if (!isIn) return isAsked && this.signalClient.isRefused && mayLeave && this.#leaveAndRejoin();
    this.#url = url;
    this.hasLeftToRejoin = false;
    for (const source of Object.values(sources)) void this.own.publishPrepared(source);
    return true;
  }

  /** An SFU that still has this member may let them in only once they have left. */
  async #leaveAndRejoin() {
    this.hasLeftToRejoin = true;
    /** The SFU may close all connections of the member some time after its response, also one opened meanwhile. */
    await Promise.race([
      this.signalClient.leaveAndClose(LeaveType.betweenGroups),
      clock.sleep(LEAVE_TIMEOUT_MS, this.signal),
    ]);
    const url = await this.#findRoom(false);
    return url !== undefined && this.#joinRoom(url, ATTEMPT_TIMEOUT_MS, undefined, false);
  }

  async #requestJoin(request: JoinRequest) {
    const { displayName } = this.#options;
    const { device } = this.#transports;
    const statusOf = (source: Source) => (this.own.announce(source) ? DeviceStatus.on : DeviceStatus.off);
    const { peers } = await request('join', {
      displayName,
      device: { name: displayName },
      appData: {
        mediaStatus: {
          audio_type: 1,
          audio_status: statusOf(sources.microphone),
          video_type: 1,
          video_status: statusOf(sources.camera),
        },
      },
      rtpCapabilities: writeRtpCapabilities(device.rtpCapabilities),
      sctpCapabilities: device.sctpCapabilities,
    });
    this.remote.setPeers(peers);
  }

  /** Comes back as soon as the SFU closes the room, or the signalling or the media is lost. */
  #watch() {
    const { events, connected } = this.signalClient;
    const release = () => {
      const isClosed = this.#url !== undefined;
      this.#url = undefined;
      if (this.connectionState.value === 'connected') void this.#reconnect(isClosed);
    };
    events.on('conferenceReleased', release, this.signal);
    const isLost = computed(
      () => this.connectionState.value === 'connected' && (!connected.value || this.#transports.hasFailed),
    );
    const stop = whileTrue(isLost, () => void this.#reconnect(false));
    onAbort(this.signal, stop);
  }

  async #reconnect(isClosed: boolean) {
    log.warning(isClosed ? 'the SFU has closed the room' : 'reconnecting');
    this.connectionState.value = 'reconnecting';
    const cancelTimeout = clock.after(RECONNECT_TIMEOUT_MS, () => this.#end('disconnected'), this.signal);
    const began = clock.elapsed();
    while (!(await this.#tryReconnect(isClosed))) {
      isClosed = false;
      const isGone = this.#url !== undefined && clock.elapsed() - began > RESUME_TIMEOUT_MS;
      if (isGone) this.#url = undefined;
      else await waitForRetry(RETRY_DELAY_MS, this.signal);
      if (this.signal.aborted) return;
    }
    cancelTimeout();
    log.warning(`back after ${Math.round((clock.elapsed() - began) / 1000)} s`);
    this.connectionState.value = 'connected';
    this.events.emit('reconnected');
  }

  /** Goes on where the SFU still knows this member, or else comes in anew. */
  async #tryReconnect(isClosed: boolean) {
    if (this.#url && (await this.#resume(this.#url))) return true;
    if (this.#url) return false;
    const url = await this.#findRoom(isClosed);
    return url !== undefined && this.#joinRoom(url, ATTEMPT_TIMEOUT_MS);
  }

  #findRoom = (isClosed: boolean) => unlessAborted(this.signal, this.#options.findRoom(isClosed));

  async #resume(url: string) {
    const { signalClient } = this;
    const isKnown = await signalClient.connect(url, ATTEMPT_TIMEOUT_MS, (request) => {
      /** Whoever gets a line may be forgotten all the same. */
      this.#url = undefined;
      return this.#transports.restartIce(request);
    });
    if (!isKnown) return false;
    this.#url = url;
    return waitFor(
      () => signalClient.connected.value && this.#transports.isConnected,
      ATTEMPT_TIMEOUT_MS,
      this.signal,
    );
  }
}
