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

const log = logger('Transports');

/** The two connections that carry the media, and what this device can do on them. They end with `life`. */
export class Transports {
  readonly device = new Device();
  /** Missing on a device that can send neither sound nor pictures. */
  sending?: SendTransport;
  receiving?: RecvTransport;

  constructor(
    private signalClient: SignalClient,
    private life: AbortSignal,
  ) {}

  async open() {
    const { device } = this;
    const router = v.parse(RtpCapabilities, await this.signalClient.need('getRouterRtpCapabilities', {}));
    const headerExtensions = router.headerExtensions.filter(
      ({ uri }) => uri !== 'urn:3gpp:video-orientation',
    );
    await device.load({ ...router, headerExtensions });

    const produces = device.canProduce('audio') || device.canProduce('video');
    const [sending, receiving] = await Promise.all([
      produces ? this.#describe(true) : undefined,
      this.#describe(false),
    ]);
    if (sending) {
      const transport = device.createSendTransport(sending);
      transport.onProduce = async ({ appData, ...request }) => {
        const data = { transportId: transport.id, ...request, appData: appData as ProducerAppData };
        return (await this.signalClient.need('produce', data)).id;
      };
      this.sending = this.#tie(transport);
    }
    this.receiving = this.#tie(device.createRecvTransport(receiving));
  }

  /** A connection broke down. One that was never needed is fine. */
  get broken(): boolean {
    return this.#inState('disconnected', 'failed').length > 0;
  }

  get working(): boolean {
    return this.#inState('connected', 'new').length === this.#all.length;
  }

  /** Asks for new ICE parameters for whatever is not connected. */
  restart() {
    for (const transport of this.#inState('connecting', 'disconnected', 'failed')) {
      this.#restart(transport).catch((error) => log.warning(`restart of ICE: ${error}`));
    }
  }

  get #all() {
    return [this.sending, this.receiving].filter((transport) => transport !== undefined);
  }

  #inState(...states: SendTransport['peerConnectionState']['value'][]) {
    return this.#all.filter(({ peerConnectionState }) => states.includes(peerConnectionState.value));
  }

  async #restart(transport: SendTransport | RecvTransport) {
    const answer = await this.signalClient.need('restartIce', { transportId: transport.id });
    await transport.restartIce(v.parse(IceParameters, answer));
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

  #tie<Kind extends SendTransport | RecvTransport>(transport: Kind): Kind {
    transport.onConnect = (dtlsParameters) =>
      this.signalClient.need('connectWebRtcTransport', { transportId: transport.id, dtlsParameters });
    atEnd(this.life, () => void transport.close());
    return transport;
  }
}
