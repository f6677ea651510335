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

/**
 * If the SFU can't be reached for this time, the client asks the service for the URL again, because the room may have
 * moved to another SFU.
 */
const RESUME_TIMEOUT_MS = 5000;
const RETRY_DELAY_MS = 8000;
const LEAVE_TIMEOUT_MS = 1000;
/** Limits both the opening of the signalling connection and the recovery of the media. */
const ATTEMPT_TIMEOUT_MS = 4000;

export type ConnectionState = 'disconnected' | 'connecting' | 'connected' | 'reconnecting' | 'closed';

export interface JoinMeetingOptions {
  displayName: string;
  microphoneOn: boolean;
  cameraOn: boolean;
  /**
   * Returns the current signalling URL of the room, or `undefined` if the user is no longer in the meeting. Called when
   * the SFU doesn't know this member any more. `isClosed`: the SFU has closed the room while the connection was
   * working.
   */
  findRoom: (isClosed: boolean) => Promise<string | undefined>;
}

/**
 * Sends and receives the media of one room, from `connect` to `leave`, and reconnects whenever the connection is lost.
 * Everything that it opened ends with its `signal`, also a camera that is still being opened.
 */
export class Engine {
  /** After `connect` was called, `disconnected` is final: the client couldn't join the room, or couldn't reconnect. */
  readonly connectionState = signal<ConnectionState>('disconnected');
  /**
   * `reconnected`: requests that were sent during the outage may have been lost, also those of the SFU. If the client
   * `hasRejoined`, the SFU offers all streams again.
   */
  readonly events = new Events<{ reconnected: { hasRejoined: boolean } }>();
  readonly #abortController = new AbortController();
  readonly signal = this.#abortController.signal;
  readonly signalClient = new SignalClient(this.signal);
  readonly #transports = new Transports(this.signalClient, this.signal);
  readonly devices = new MediaDevices(this.signal);
  readonly remote = new RemoteMedia(this.signalClient, this.#transports, this.signal);
  readonly own = new OwnMedia(this.signalClient, this.#transports, this.devices, this.signal);
  #options!: JoinMeetingOptions;
  /** The signalling URL of this member, or `undefined` if the SFU doesn't know the member any more. */
  #url?: string;

  /** The client has sent "leave" in order to rejoin, so the service may have removed the user from the meeting. */
  hasLeftToRejoin = false;

  /** Joins the room at this signalling URL. `connectionState` tells whether that succeeded. */
  async connect(url: string, options: JoinMeetingOptions): Promise<void> {
    if (this.signal.aborted) return;
    this.#options = options;
    this.connectionState.value = 'connecting';
    const giveUp = () => this.#end('disconnected');
    const cancelTimeout = clock.after(30_000, giveUp, this.signal);
    window.addEventListener('pagehide', () => this.leave(LeaveType.leave), { signal: this.signal });
    this.#watch();
    const hasJoined = await this.#joinRoom(url, 30_000, () => {
      if (options.microphoneOn) this.own.prepare(sources.microphone);
      if (options.cameraOn) this.own.prepare(sources.camera);
    });
    cancelTimeout();
    if (!hasJoined) return giveUp();
    this.connectionState.value = 'connected';
    void executeInBackground(this.signal);
  }

  /** Joins the same room again although the connection seems to work. */
  rejoin() {
    if (this.connectionState.value !== 'connected') return;
    this.#url = undefined;
    this.signalClient.close();
  }

  /** Leaves the room and releases everything at once. `status` tells the SFU why. Without it, no "leave" is sent. */
  leave(status?: LeaveType) {
    this.#end('closed', status);
  }

  changeDisplayName(displayName: string) {
    this.#options = { ...this.#options, displayName };
    return this.signalClient.request('changeDisplayName', { displayName });
  }

  /** Returns the statistics of a stream from the browser and from the SFU, or `undefined` if one of them has none. */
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
   * Joins the room, and publishes whatever the user wants on. `prepare` runs as soon as the client knows which codecs
   * it can send. Returns whether the join succeeded. If the SFU rejects it, the client leaves and tries once more.
   */
  async #joinRoom(url: string, ms: number, prepare = () => {}, canLeave = true): Promise<boolean> {
    let isRequested = false;
    const hasJoined = await this.signalClient.connect(url, ms, async (request) => {
      await this.#transports.load(request);
      prepare();
      await this.#transports.open(request, () => {
        isRequested = true;
        return this.#requestJoin(request);
      });
    });
    if (!hasJoined) return isRequested && this.signalClient.isRejected && canLeave && this.#leaveAndRejoin();
    this.#url = url;
    this.hasLeftToRejoin = false;
    for (const source of Object.values(sources)) void this.own.publishPrepared(source);
    return true;
  }

  /** An SFU that still lists this member may reject the join until they have left. */
  async #leaveAndRejoin() {
    this.hasLeftToRejoin = true;
    /** Waits until the SFU has closed the connection, because it would also close a new one that opens before. */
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

  /** Reconnects as soon as the SFU closes the room, or the signalling connection or a transport is lost. */
  #watch() {
    const { events, connected } = this.signalClient;
    const release = () => {
      this.#url = undefined;
      if (this.connectionState.value === 'connected') void this.#reconnect(true);
    };
    events.on('conferenceReleased', release, this.signal);
    const isLost = computed(
      () => this.connectionState.value === 'connected' && (!connected.value || this.#transports.hasFailed),
    );
    const stop = whileTrue(isLost, () => void this.#reconnect(false));
    onAbort(this.signal, stop);
  }

  async #reconnect(isClosed: boolean) {
    log.warning(`${isClosed ? 'the SFU has closed the room' : 'the connection is lost'}, reconnecting`);
    this.connectionState.value = 'reconnecting';
    const cancelTimeout = clock.after(RECONNECT_TIMEOUT_MS, () => this.#end('disconnected'), this.signal);
    const startedAt = clock.elapsed();
    const { membership } = this.#transports;
    while (!(await this.#tryReconnect(isClosed))) {
      isClosed = false;
      const isTooLate = this.#url !== undefined && clock.elapsed() - startedAt > RESUME_TIMEOUT_MS;
      if (isTooLate) this.#url = undefined;
      else await waitForRetry(RETRY_DELAY_MS, this.signal);
      if (this.signal.aborted) return;
    }
    cancelTimeout();
    log.warning(`reconnected after ${Math.round((clock.elapsed() - startedAt) / 1000)} s`);
    this.connectionState.value = 'connected';
    this.events.emit('reconnected', { hasRejoined: membership.aborted });
  }

  /**
   * Resumes the session if the SFU may still know this member. Otherwise joins again. Returns whether that succeeded.
   */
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
      /** The SFU may accept the connection although it has forgotten the member. */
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
