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

/** The two connections that carry the media, and what this device can do on them. They end with `abortSignal`. */
export class Transports {
  /** The one of before serves until the next has loaded. */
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

  /** Missing on a device that can send neither sound nor pictures. */
  get sending() {
    return this.#sending.value;
  }

  get receiving() {
    return this.#receiving.value;
  }

  /** Ends when the person has come into the room anew, or has left: the SFU knows nothing of what was before. */
  get membership(): AbortSignal {
    return this.#membership.signal;
  }

  /** Finds out what can be sent and received. */
  async load(request: JoinRequest) {
    const router = v.parse(RtpCapabilities, await request('getRouterRtpCapabilities', {}));
    const headerExtensions = router.headerExtensions.filter(
      ({ uri }) => uri !== 'urn:3gpp:video-orientation',
    );
    const device = new Device();
    await device.load({ ...router, headerExtensions });
    this.device = device;
  }

  /** Opens both anew for whoever comes into the room. They take the place of the old ones once `join` is done. */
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

  /** Waits for a transport that is about to come, for the first time or in place of another, and can be used. */
  async whenOpen<Side extends 'sending' | 'receiving'>(side: Side, wanted: AbortSignal, patience = 10_000) {
    const open = () => {
      const transport = this[side];
      const isOpen = transport && transport.peerConnectionState.value !== 'closed';
      return this.signalClient.connected.value && isOpen && transport;
    };
    const transport = await waitFor(open, patience, wanted);
    if (!transport) throw new Error(`no transport for ${side}`);
    return transport;
  }

  /** Something broke down. What was never needed is fine. */
  get hasFailed(): boolean {
    return this.#inState('disconnected', 'failed', 'closed').length > 0;
  }

  get isConnected(): boolean {
    return this.#inState('connected', 'new').length === this.#all.length;
  }

  /** Connects both again, and replaces what was beyond repair. Fails when the SFU does not know them any more. */
  async restartIce(request: JoinRequest) {
    await Promise.all(this.#all.map((transport) => this.#restartIce(transport, request)));
  }

  get #all() {
    return [this.sending, this.receiving].filter((transport) => transport !== undefined);
  }

  #inState(...states: RTCPeerConnectionState[]) {
    return this.#all.filter(({ peerConnectionState }) => states.includes(peerConnectionState.value));
  }

  /** Also asked about what seems connected, or is closed here: only the answer tells whether the SFU still knows it. */
  async #restartIce(transport: SendTransport | RecvTransport, request: JoinRequest) {
    const parameters = v.parse(IceParameters, await request('restartIce', { transportId: transport.id }));
    if (!transport.closed) await transport.restartIce(parameters);
    else if (transport === this.sending)
      this.#sending.value = await this.#openSending(request, this.membership);
    else this.#receiving.value = await this.#openReceiving(request, this.membership);
  }

  async #openSending(request: JoinRequest, membership: AbortSignal) {
    const transport = this.device.createSendTransport(await this.#describe(request, true));
    transport.onProduce = async ({ appData, ...options }) => {
      const data = { transportId: transport.id, ...options, appData: appData as ProducerAppData };
      const answer = await this.signalClient.request('produce', data);
      if (answer.ok) return answer.value.id;
      /** It may have come about there, and nobody knows it by its id: it ends with the connection. */
      if (answer.error.code === NO_RESPONSE) transport.close();
      throw new Error(`produce: ${answer.error.reason}`);
    };
    return this.#tie(transport, membership);
  }

  async #openReceiving(request: JoinRequest, membership: AbortSignal) {
    return this.#tie(this.device.createRecvTransport(await this.#describe(request, false)), membership);
  }

  /** Has the SFU make its end of a transport. */
  async #describe(request: JoinRequest, producing: boolean) {
    const answer = await request('createWebRtcTransport', {
      forceTcp: false,
      producing,
      consuming: !producing,
      sctpCapabilities: this.device.sctpCapabilities,
    });
    return v.parse(TransportDescription, answer);
  }

  #tie<Its extends SendTransport | RecvTransport>(transport: Its, membership: AbortSignal) {
    transport.onConnect = async (dtlsParameters) => {
      const data = { transportId: transport.id, dtlsParameters };
      for (let pause = 500; ; pause *= 2) {
        const answer = await this.signalClient.request('connectWebRtcTransport', data);
        if (answer.ok) return;
        // it may have connected all the same, and can't do so twice
        if (answer.error.code === NO_RESPONSE) transport.close();
        if (pause > 2000 || !(await clock.sleep(pause, transport.signal))) throw new Error('not connected');
      }
    };
    onAbort(membership, () => transport.close());
    return transport;
  }
}
