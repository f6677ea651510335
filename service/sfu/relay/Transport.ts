import { createHash } from 'node:crypto';
import { createSocket, type RemoteInfo } from 'node:dgram';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { DtlsClient, DtlsServer, type RTCCertificate, RTCDtlsTransport, type RtpHeader } from 'werift';
import type { DtlsParameters, TransportDescription } from '../../../src/sfu/records/transport';
import { Handshake } from './Handshake';
import { IceLite } from './ice';
import { SRTP_PROFILES, Srtp } from './Srtp';

/** Large enough for the packets that arrive while the thread is busy. */
const BUFFER_SIZE = 4 * 1024 * 1024;

const ownAddresses = () => Object.values(networkInterfaces()).flatMap((found) => found ?? []);

/** Returns the IPv4 address of a network card, or `undefined` on a computer without a network. */
export const findNetworkCard = (addresses = ownAddresses()) =>
  addresses.find(({ internal, family }) => !internal && family === 'IPv4');

interface Handlers {
  onConnected(): void;
  onRtp(header: RtpHeader, payload: Buffer): void;
  onRtcp(packet: Buffer): void;
}

/** The SFU's side of a WebRTC transport: ICE, DTLS and SRTP on one UDP socket. */
export class Transport {
  /** The part of the packets that is dropped in each direction, for tests. 1 simulates an outage. */
  lossRate = 0;
  readonly #ice = new IceLite();
  readonly #socket = createSocket({ type: 'udp4', recvBufferSize: BUFFER_SIZE, sendBufferSize: BUFFER_SIZE });
  #certificate!: RTCCertificate;
  #remote?: RemoteInfo;
  #dtls?: DtlsClient | DtlsServer;
  /** The socket that the DTLS library uses. The library sets `onData` to receive packets. */
  readonly #dtlsLink = {
    type: 'udp' as const,
    address: { address: '127.0.0.1', family: 'IPv4', port: 0 },
    closed: false,
    onData: (_packet: Buffer) => {},
    send: async (packet: Buffer) => this.#send(packet),
    close: async () => {},
  };
  #earlyPackets: Buffer[] = [];
  #fingerprints: DtlsParameters['fingerprints'] = [];
  #handshake = new Handshake();
  #srtp?: Srtp;
  #closed = false;

  constructor(
    readonly id: string,
    private handlers: Handlers,
  ) {}

  get connected() {
    return !!this.#srtp;
  }

  /**
   * Listens on the loopback address. Firefox never sends media there, so for Firefox it is the address of a network card,
   * if there is one. Then packets from other machines are ignored.
   */
  async open(isFirefox: boolean): Promise<TransportDescription> {
    const own = ownAddresses();
    const card = isFirefox && findNetworkCard(own);
    const ip = card ? card.address : '127.0.0.1';
    this.#socket.on('message', (packet, from) => {
      if (!card || own.some(({ address }) => address === from.address)) this.#receive(packet, from);
    });
    await new Promise<void>((resolve, reject) => this.#socket.on('error', reject).bind(0, ip, resolve));
    const { port } = this.#socket.address() as AddressInfo;
    this.#certificate = await RTCDtlsTransport.SetupCertificate();
    const host = { foundation: 'udpcandidate', priority: 1076302079, type: 'host', protocol: 'udp' } as const;
    return {
      id: this.id,
      iceParameters: this.#ice.parameters,
      iceCandidates: [{ ...host, ip, port }],
      dtlsParameters: { role: 'auto', fingerprints: this.#certificate.getFingerprints() },
    };
  }

  restartIce = () => this.#ice.restart();

  /** Starts DTLS. `role` is that of the browser, so the SFU takes the other one. */
  connect({ role, fingerprints }: DtlsParameters) {
    if (this.#dtls || this.#closed) return;
    const { certPem, privateKey, signatureHash } = this.#certificate;
    const options = {
      cert: certPem,
      key: privateKey,
      signatureHash,
      srtpProfiles: SRTP_PROFILES,
      extendedMasterSecret: true,
      certificateRequest: true,
      transport: this.#dtlsLink,
    };
    const dtls = role === 'server' ? new DtlsClient(options) : new DtlsServer(options);
    this.#dtls = dtls;
    this.#fingerprints = fingerprints;
    dtls.onConnect.subscribe(() => this.#startMedia());
    for (const packet of this.#earlyPackets) this.#dtlsLink.onData(packet);
    if (this.#remote) this.#startDtls();
  }

  highestSent = (ssrc: number) => this.#srtp?.highestSent(ssrc) ?? 0;

  sendRtp(header: RtpHeader, payload: Buffer) {
    if (this.#srtp) this.#send(this.#srtp.encryptRtp(header, payload));
  }

  sendRtcp(packet: Buffer) {
    if (this.#srtp) this.#send(this.#srtp.encryptRtcp(packet));
  }

  close() {
    if (this.#closed) return;
    this.#closed = true;
    this.#socket.close();
  }

  #startDtls() {
    if (this.#dtls instanceof DtlsClient) this.#dtls.connect().catch(() => this.close());
  }

  /** Starts media after the handshake, if the browser has the certificate that the signalling has announced. */
  #startMedia() {
    if (!this.#dtls?.remoteCertificate || this.#srtp || this.#closed) return;
    const digest = createHash('sha256').update(this.#dtls.remoteCertificate).digest('hex');
    const isKnown = ({ value }: { value: string }) => value.replaceAll(':', '').toLowerCase() === digest;
    if (!this.#fingerprints.some(isKnown)) return;
    this.#srtp = new Srtp(this.#dtls);
    this.handlers.onConnected();
  }

  #send(packet: Buffer) {
    if (this.#remote && !this.#closed && Math.random() >= this.lossRate) {
      this.#socket.send(packet, this.#remote.port, this.#remote.address);
    }
  }

  /** The first byte distinguishes ICE, DTLS and media, and the second RTCP and RTP. */
  #receive(packet: Buffer, from: RemoteInfo) {
    if (Math.random() < this.lossRate) return;
    const [first = 0, second = 0] = packet;
    if (first < 4) return attempt(() => this.#receiveCheck(packet, from));
    if (first >= 20 && first < 64) {
      for (const record of attempt(() => this.#handshake.take(packet)) ?? []) {
        if (this.#dtls) attempt(() => this.#dtlsLink.onData(record));
        else this.#earlyPackets.push(record);
      }
    } else if (first >= 128 && first < 192) {
      // media shows that the browser has finished the handshake, even if its last handshake message was lost
      if (!this.#srtp) attempt(() => this.#startMedia());
      if (second >= 192 && second < 224) {
        const report = attempt(() => this.#srtp?.decryptRtcp(packet));
        if (report) this.handlers.onRtcp(report);
      } else {
        const media = attempt(() => this.#srtp?.decryptRtp(packet));
        if (media) this.handlers.onRtp(media.header, media.payload);
      }
    }
  }

  #receiveCheck(packet: Buffer, from: RemoteInfo) {
    const check = this.#ice.respond(packet, from);
    if (!check) return;
    const first = !this.#remote;
    if (first || check.isNominated) this.#remote = from;
    this.#socket.send(check.response, from.port, from.address);
    if (first) this.#startDtls();
  }
}

/** Ignores packets that can't be decrypted or parsed. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
