import { batch, signal } from '@preact/signals';
import * as v from 'valibot';
import { onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import { Device } from '../sfu/Device';
import type { RecvTransport } from '../sfu/RecvTransport';
import { RtpCapabilities } from '../sfu/records/rtp';
import { IceParameters, TransportDescription } from '../sfu/records/transport';
import type { SendTransport } from '../sfu/SendTransport';
import type { ProducerAppData } from './protocol';
import type { JoinRequest, SignalClient } from './SignalClient';
import { NO_RESPONSE } from './SignalSocket';
import { waitFor } from './waitFor';

/** A transport is replaced if the SFU doesn't connect it within this time, because all tracks wait for that. */
const CONNECT_TIMEOUT_MS = 10_000;

/** The two WebRTC transports of the client, one for sending and one for receiving. They close with `abortSignal`. */
export class Transports {
  /** The codecs that the browser and the SFU support. During a rejoin, the previous ones are used until `load` ends. */
  device = new Device();
  readonly #sending = signal<SendTransport | undefined>(undefined);
  readonly #receiving = signal<RecvTransport | undefined>(undefined);
  #membership = new AbortController();

  constructor(
    private signalClient: SignalClient,
    abortSignal: AbortSignal,
  ) {
    onAbort(abortSignal, () => this.#membership.abort());
  }

  /** `undefined` if the device can send neither audio nor video. */
  get sending() {
    return this.#sending.value;
  }

  get receiving() {
    return this.#receiving.value;
  }

  /**
   * Aborted when the client has rejoined or left the room. The SFU doesn't know older producers and consumers any more.
   */
  get membership(): AbortSignal {
    return this.#membership.signal;
  }

  /** Finds out which codecs both the browser and the SFU support. */
  async load(request: JoinRequest) {
    const router = v.parse(RtpCapabilities, await request('getRouterRtpCapabilities', {}));
    const headerExtensions = router.headerExtensions.filter(
      ({ uri }) => uri !== 'urn:3gpp:video-orientation',
    );
    const device = new Device();
    await device.load({ ...router, headerExtensions });
    this.device = device;
  }

  /** Creates both transports for a join. They replace the previous ones once `join` has succeeded. */
  async open(request: JoinRequest, join: () => Promise<unknown>) {
    const membership = new AbortController();
    const produces = this.device.canProduce('audio') || this.device.canProduce('video');
    try {
      const [sending, receiving] = await Promise.all([
        produces ? this.#openSending(request, membership.signal) : undefined,
        this.#openReceiving(request, membership.signal),
      ]);
      await join();
      batch(() => {
        this.#membership.abort();
        this.#membership = membership;
        this.#sending.value = sending;
        this.#receiving.value = receiving;
      });
    } catch (error) {
      membership.abort();
      throw error;
    }
  }

  /** Waits until a transport can be used, also during an outage. Throws if that takes longer than `timeoutMs`. */
  async whenOpen<Side extends 'sending' | 'receiving'>(
    side: Side,
    abortSignal: AbortSignal,
    timeoutMs = 10_000,
  ) {
    const open = () => {
      const transport = this[side];
      const isOpen = transport && transport.peerConnectionState.value !== 'closed';
      return this.signalClient.connected.value && isOpen && transport;
    };
    const transport = await waitFor(open, timeoutMs, abortSignal);
    if (!transport) throw new Error(`no transport for ${side}`);
    return transport;
  }

  /** A transport has lost its connection. One that was never used doesn't count. */
  get hasFailed(): boolean {
    return this.#inState('disconnected', 'failed', 'closed').length > 0;
  }

  get isConnected(): boolean {
    return this.#inState('connected', 'new').length === this.#all.length;
  }

  /** Reconnects both transports, and replaces closed ones. Throws if the SFU doesn't know them any more. */
  async restartIce(request: JoinRequest) {
    await Promise.all(this.#all.map((transport) => this.#restartIce(transport, request)));
  }

  get #all() {
    return [this.sending, this.receiving].filter((transport) => transport !== undefined);
  }

  #inState(...states: RTCPeerConnectionState[]) {
    return this.#all.filter(({ peerConnectionState }) => states.includes(peerConnectionState.value));
  }

  /**
   * Sends "restartIce" even for connected and closed transports, because only the response tells whether the SFU still
   * knows them.
   */
  async #restartIce(transport: SendTransport | RecvTransport, request: JoinRequest) {
    const parameters = v.parse(IceParameters, await request('restartIce', { transportId: transport.id }));
    if (!transport.closed) await transport.restartIce(parameters);
    else if (transport === this.sending)
      this.#sending.value = await this.#openSending(request, this.membership);
    else this.#receiving.value = await this.#openReceiving(request, this.membership);
  }

  async #openSending(request: JoinRequest, membership: AbortSignal) {
    const transport = this.device.createSendTransport(await this.#createOnSfu(request, true));
    transport.onProduce = async ({ appData, ...options }) => {
      const data = { transportId: transport.id, ...options, appData: appData as ProducerAppData };
      const response = await this.signalClient.request('produce', data);
      if (response.ok) return response.value.id;
      /** The SFU may have created a producer whose id the client doesn't know. Only closing the transport ends it. */
      if (response.error.code === NO_RESPONSE) transport.close();
      throw new Error(`produce: ${response.error.reason}`);
    };
    return this.#connectTo(transport, membership);
  }

  async #openReceiving(request: JoinRequest, membership: AbortSignal) {
    const description = await this.#createOnSfu(request, false);
    return this.#connectTo(this.device.createRecvTransport(description), membership);
  }

  /** Creates the SFU's side of a transport, and returns its parameters. */
  async #createOnSfu(request: JoinRequest, producing: boolean) {
    const description = await request('createWebRtcTransport', {
      forceTcp: false,
      producing,
      consuming: !producing,
      sctpCapabilities: this.device.sctpCapabilities,
    });
    return v.parse(TransportDescription, description);
  }

  /** Connects a transport to the SFU when it is first used, and closes it with the membership. */
  #connectTo<Kind extends SendTransport | RecvTransport>(transport: Kind, membership: AbortSignal) {
    transport.onConnect = async (dtlsParameters) => {
      const data = { transportId: transport.id, dtlsParameters };
      for (let delay = 500; ; delay *= 2) {
        const cancelTimeout = clock.after(CONNECT_TIMEOUT_MS, () => transport.close());
        const response = await this.signalClient.request('connectWebRtcTransport', data);
        cancelTimeout();
        if (response.ok) return;
        // the SFU may have connected the transport, and would reject a second request
        if (response.error.code === NO_RESPONSE) transport.close();
        if (delay > 2000 || !(await clock.sleep(delay, transport.signal))) throw new Error('not connected');
      }
    };
    onAbort(membership, () => transport.close());
    return transport;
  }
}
