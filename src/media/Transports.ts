import { signal } from '@preact/signals';
import * as v from 'valibot';
import { atEnd } from '../core/lifetime';
import { logger } from '../core/log';
import { Device } from '../sfu/Device';
import type { RecvTransport } from '../sfu/RecvTransport';
import { RtpCapabilities } from '../sfu/records/rtp';
import { IceParameters, TransportDescription } from '../sfu/records/transport';
import type { SendTransport } from '../sfu/SendTransport';
import type { ProducerAppData } from './protocol';
import type { SignalClient } from './SignalClient';
import { UNANSWERED } from './SignalSocket';
import { until } from './waiting';

const log = logger('Transports');

/** The two connections that carry the media, and what this device can do on them. They end with `life`. */
export class Transports {
  readonly device = new Device();
  readonly #sending = signal<SendTransport | undefined>(undefined);
  readonly #receiving = signal<RecvTransport | undefined>(undefined);

  constructor(
    private signalClient: SignalClient,
    private life: AbortSignal,
  ) {}

  /** Missing on a device that can send neither sound nor pictures. */
  get sending() {
    return this.#sending.value;
  }

  get receiving() {
    return this.#receiving.value;
  }

  /** Finds out what can be sent and received. */
  async load() {
    const router = v.parse(RtpCapabilities, await this.signalClient.need('getRouterRtpCapabilities', {}));
    const headerExtensions = router.headerExtensions.filter(
      ({ uri }) => uri !== 'urn:3gpp:video-orientation',
    );
    await this.device.load({ ...router, headerExtensions });
  }

  async open() {
    const { device } = this;
    const produces = device.canProduce('audio') || device.canProduce('video');
    await Promise.all([produces && this.#openSending(), this.#openReceiving()]);
  }

  /** Waits for a transport that is about to come, for the first time or in place of a broken one. */
  async whenOpen<Side extends 'sending' | 'receiving'>(side: Side, wanted: AbortSignal, patience = 10_000) {
    const open = () => {
      const transport = this[side];
      return transport?.peerConnectionState.value !== 'closed' && transport;
    };
    const transport = await until(open, patience, wanted);
    if (!transport) throw new Error(`no transport for ${side}`);
    return transport;
  }

  /** Something broke down. What was never needed is fine. */
  get broken(): boolean {
    return this.#inState('disconnected', 'failed', 'closed').length > 0;
  }

  get working(): boolean {
    return this.#inState('connected', 'new').length === this.#all.length;
  }

  /**
   * Connects again what is not connected, and replaces what was beyond repair. Answers false when the SFU does not know
   * them any more, also those that were never used.
   */
  async mend(): Promise<boolean> {
    const lost = this.#all.filter(({ peerConnectionState }) => peerConnectionState.value !== 'connected');
    return (await Promise.all(lost.map((transport) => this.#mend(transport)))).every(Boolean);
  }

  get #all() {
    return [this.sending, this.receiving].filter((transport) => transport !== undefined);
  }

  #inState(...states: RTCPeerConnectionState[]) {
    return this.#all.filter(({ peerConnectionState }) => states.includes(peerConnectionState.value));
  }

  async #mend(transport: SendTransport | RecvTransport): Promise<boolean> {
    try {
      if (transport.closed) {
        await (transport === this.sending ? this.#openSending() : this.#openReceiving());
        return true;
      }
      /** One refusal may be chance, or one answer lost. */
      for (let asked = 0; asked < 2; asked++) {
        const answer = await this.signalClient.request('restartIce', { transportId: transport.id });
        if (answer.ok) {
          await transport.restartIce(v.parse(IceParameters, answer.value));
          return true;
        }
        const isLineLost = answer.error.code === UNANSWERED && !this.signalClient.connected.value;
        if (isLineLost) return true;
      }
      return false;
    } catch (error) {
      log.warning(`could not mend a transport: ${error}`);
      return true;
    }
  }

  async #openSending() {
    const transport = this.device.createSendTransport(await this.#describe(true));
    transport.onProduce = async ({ appData, ...request }) => {
      const data = { transportId: transport.id, ...request, appData: appData as ProducerAppData };
      const answer = await this.signalClient.request('produce', data);
      if (answer.ok) return answer.value.id;
      /** It may have come about there, and nobody knows it by its id: it ends with the connection. */
      if (answer.error.code === UNANSWERED) transport.close();
      throw new Error(`produce: ${answer.error.reason}`);
    };
    this.#tie(transport);
    this.#sending.value = transport;
  }

  async #openReceiving() {
    const transport = this.device.createRecvTransport(await this.#describe(false));
    this.#tie(transport);
    this.#receiving.value = transport;
  }

  /** Has the SFU make its end of a transport. */
  async #describe(producing: boolean) {
    const answer = await this.signalClient.need('createWebRtcTransport', {
      forceTcp: false,
      producing,
      consuming: !producing,
      sctpCapabilities: this.device.sctpCapabilities,
    });
    return v.parse(TransportDescription, answer);
  }

  #tie(transport: SendTransport | RecvTransport) {
    transport.onConnect = (dtlsParameters) =>
      this.signalClient.need('connectWebRtcTransport', { transportId: transport.id, dtlsParameters });
    atEnd(this.life, () => transport.close());
  }
}
