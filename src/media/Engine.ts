import { batch, effect, signal, untracked } from '@preact/signals';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { atEnd } from '../core/lifetime';
import { logger } from '../core/log';
import { isNetworkAvailable } from '../core/network';
import { executeInBackground } from '../platform/backgroundExecution';
import type { Consumer } from '../sfu/Consumer';
import type { Producer } from '../sfu/Producer';
import { writeRtpCapabilities } from '../sfu/records/rtp';
import { MediaDevices } from './MediaDevices';
import { OwnMedia } from './OwnMedia';
import { LeaveType } from './protocol';
import { RemoteMedia } from './RemoteMedia';
import { SignalClient } from './SignalClient';
import { sources } from './sources';
import { Transports } from './Transports';
import { until } from './waiting';

const log = logger('Engine');

export type ConnectionState = 'disconnected' | 'connecting' | 'connected' | 'reconnecting' | 'closed';

export interface JoinMeetingOptions {
  displayName: string;
  microphoneOn: boolean;
  cameraOn: boolean;
  /** What the SFU is told of somebody who can't come in after all; otherwise that they have left. */
  ifNotJoined?: LeaveType;
}

/**
 * The media of one meeting, from `connect` to `leave`. Whatever it opened ends with its `signal`,
 * and so does what was still under way.
 */
export class Engine {
  /** Once `connect` was called, `disconnected` is the end: the room was not joined or is lost for good. */
  readonly connectionState = signal<ConnectionState>('disconnected');
  /**
   * `reconnected`: the SFU may have missed what this side wanted meanwhile. `released`: it has closed the room, or
   * forgotten this member; only another engine can enter.
   */
  readonly events = new Events<{ reconnected: undefined; released: undefined }>();
  readonly #life = new AbortController();
  readonly signal = this.#life.signal;
  readonly signalClient = new SignalClient(this.signal);
  readonly #transports = new Transports(this.signalClient, this.signal);
  readonly devices = new MediaDevices(this.signal);
  readonly remote = new RemoteMedia(this.signalClient, this.#transports, this.signal);
  readonly own = new OwnMedia(this.signalClient, this.#transports, this.devices, this.signal);
  #url = '';
  /** Nobody can come back to the room, and that its connection goes then is no accident. */
  isReleased = false;

  /** Joins the room at this signalling address. How that went is the connection's state. */
  async connect(url: string, options: JoinMeetingOptions): Promise<void> {
    if (this.signal.aborted) return;
    this.#url = url;
    this.connectionState.value = 'connecting';
    const giveUp = () => this.#end('disconnected', options.ifNotJoined ?? LeaveType.leave);
    const inTime = clock.after(30_000, giveUp, this.signal);
    window.addEventListener('pagehide', () => this.leave(LeaveType.leave), { signal: this.signal });
    try {
      await this.#join(options);
    } catch (error) {
      log.error(`could not join: ${error}`);
      giveUp();
    }
    inTime();
  }

  /** Leaves the room and gives everything back at once. `status` tells the SFU why; without one it is not told. */
  leave(status?: LeaveType) {
    this.#end('closed', status);
  }

  changeDisplayName(displayName: string) {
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
    if (status) void this.signalClient.request('leave', { status });
    const end = () => {
      this.connectionState.value = state;
      this.#life.abort();
    };
    untracked(() => batch(end));
  }

  async #join({ displayName, microphoneOn, cameraOn }: JoinMeetingOptions) {
    const { signalClient, own, remote } = this;
    if (!(await signalClient.connect(this.#url, 30_000))) throw new Error('no connection');
    signalClient.events.on('conferenceReleased', () => this.#release(), this.signal);
    await this.#transports.load();
    if (microphoneOn) own.prepare(sources.microphone);
    if (cameraOn) own.prepare(sources.camera);
    await this.#transports.open();
    const { device, sending } = this.#transports;
    const [hasMicrophone, hasCamera] = [own.isSure(sources.microphone), own.isSure(sources.camera)];

    const { peers } = await signalClient.need('join', {
      displayName,
      device: { name: displayName },
      appData: {
        mediaStatus: {
          audio_type: 1,
          audio_status: hasMicrophone ? 1 : 2,
          video_type: 1,
          video_status: hasCamera ? 1 : 2,
        },
      },
      rtpCapabilities: writeRtpCapabilities(device.rtpCapabilities),
      sctpCapabilities: device.sctpCapabilities,
    });
    remote.addAll(peers);
    this.connectionState.value = 'connected';
    this.#watch();
    void executeInBackground(this.signal);
    if (!sending) return;
    void own.begin(sources.microphone, hasMicrophone);
    void own.begin(sources.camera, hasCamera);
    void this.devices.setLoudSpeakerStatus(true);
  }

  #release() {
    if (this.isReleased) return;
    this.isReleased = true;
    this.events.emit('released');
  }

  /** Reconnects as soon as the signalling or the media is lost. */
  #watch() {
    const stop = effect(() => {
      const lost = !this.signalClient.connected.value || this.#transports.broken;
      if (lost && !this.isReleased && this.connectionState.value === 'connected') void this.#reconnect();
    });
    atEnd(this.signal, stop);
  }

  async #reconnect() {
    this.connectionState.value = 'reconnecting';
    for (let tries = 9; tries >= 0; tries--) {
      log.info(`reconnecting, ${tries} more tries`);
      if (await this.#resume()) {
        this.connectionState.value = 'connected';
        return this.events.emit('reconnected');
      }
      if (tries > 0 && !this.isReleased) await this.#pause();
      if (this.signal.aborted || this.isReleased) return;
    }
    this.#end('disconnected');
  }

  /** Waits for the next try, no longer than until the device tells that its network is back. */
  #pause() {
    const wasAvailable = isNetworkAvailable.value;
    return until(() => isNetworkAvailable.value && !wasAvailable, 8000, this.signal);
  }

  /** A new signalling connection in place of the old one; then whatever else was lost. */
  async #resume() {
    const { signalClient } = this;
    if (!(await signalClient.connect(this.#url, 4000))) return false;
    /** Some SFUs let in whom they have forgotten, and some close at once what they have just opened. */
    const answered = Promise.all([this.#mend(), signalClient.request('getRouterRtpCapabilities', {})]);
    await Promise.race([answered, clock.sleep(2000, this.signal)]);
    if (!signalClient.connected.value || this.isReleased) return false;
    return until(() => signalClient.connected.value && this.#transports.working, 4000, this.signal);
  }

  async #mend() {
    if (await this.#transports.mend()) return;
    this.connectionState.value = 'reconnecting';
    this.#release();
  }
}
