import type { MediaKind } from '../../src/sfu/records/rtp';
import type { TransportDescription } from '../../src/sfu/records/transport';

// biome-ignore lint/suspicious/noExplicitAny: tests check the messages of the SFU
type Json = any;

/**
 * A minimal WebRTC client without the code of the application. Tests of the SFU use it, and benchmarks compare the real
 * client with it.
 */
export class BareMember {
  readonly notifications: { method: string; data: Json }[] = [];
  readonly consumers: { id: string; peerId: string; kind: MediaKind; track: MediaStreamTrack }[] = [];
  sending!: RTCPeerConnection;
  receiving!: RTCPeerConnection;
  #socket!: WebSocket;
  #answers = new Map<number, (answer: Json) => void>();
  #requests = 0;
  #transports: { send?: TransportDescription; receive?: TransportDescription } = {};
  #sections: { send: string[]; receive: string[] } = { send: [], receive: [] };
  #work: Promise<unknown> = Promise.resolve();

  constructor(readonly name: string) {}

  /** Opens the signalling connection. The same URL continues the previous session. */
  async connect(address: string) {
    const socket = new WebSocket(address, 'protoo');
    this.#socket = socket;
    socket.onmessage = ({ data }) => this.#receive(socket, JSON.parse(data));
    await new Promise((open, fail) => {
      socket.onopen = open;
      socket.onerror = fail;
    });
  }

  async join(address: string) {
    await this.connect(address);
    await this.request('getRouterRtpCapabilities', {});
    for (const direction of ['send', 'receive'] as const) {
      const data = { forceTcp: false, producing: direction === 'send', consuming: direction === 'receive' };
      this.#transports[direction] = await this.request('createWebRtcTransport', data);
    }
    this.sending = new RTCPeerConnection();
    this.receiving = new RTCPeerConnection();
    const mediaStatus = { audio_type: 1, audio_status: 2, video_type: 1, video_status: 2 };
    return this.request('join', {
      displayName: this.name,
      device: { name: this.name },
      appData: { mediaStatus },
      rtpCapabilities: { codecs: [] },
    });
  }

  request(method: string, data: object): Promise<Json> {
    const id = ++this.#requests;
    this.#socket.send(JSON.stringify({ request: true, id, method, data }));
    return new Promise((answer, fail) => {
      this.#answers.set(id, (frame) => (frame.ok ? answer(frame.data) : fail(new Error(frame.errorReason))));
    });
  }

  closeSocket() {
    const closed = new Promise((done) => this.#socket.addEventListener('close', done));
    this.#socket.close();
    return closed;
  }

  /** Publishes a track and returns the id of its producer. */
  async publish(track: MediaStreamTrack, appData: object, scalabilityMode?: string): Promise<string> {
    const { sending } = this;
    const encoding: RTCRtpEncodingParameters & { scalabilityMode?: string } = { scalabilityMode };
    if (!scalabilityMode) delete encoding.scalabilityMode;
    const transceiver = sending.addTransceiver(track, { direction: 'sendonly', sendEncodings: [encoding] });
    // on a busy machine, reduce the frame rate instead of the resolution
    const parameters = transceiver.sender.getParameters();
    parameters.degradationPreference = 'maintain-resolution';
    await transceiver.sender.setParameters(parameters);
    const codec = track.kind === 'video' ? 'VP9' : 'opus';
    const all = RTCRtpSender.getCapabilities(track.kind)?.codecs ?? [];
    const wanted = new RegExp(`/(${codec}|rtx)$`, 'i');
    transceiver.setCodecPreferences(all.filter(({ mimeType }) => wanted.test(mimeType)));
    await sending.setLocalDescription();
    const section = sending.localDescription!.sdp.split(/^(?=m=)/m)[this.#sections.send.length + 1]!;
    const find = (pattern: RegExp) => pattern.exec(section)?.[1] ?? '';
    const payloadType = Number(find(new RegExp(`a=rtpmap:(\\d+) ${codec}/`, 'i')));
    const rtx = find(new RegExp(`a=fmtp:(\\d+) apt=${payloadType}\\r`));
    const [ssrc, rtxSsrc] = (find(/a=ssrc-group:FID (.+)/) || find(/a=ssrc:(\d+)/)).split(' ').map(Number);
    if (!this.#sections.send.length) await this.#connectTransport('send', sending.localDescription!.sdp);
    const levelId = find(/a=extmap:(\d+) urn:ietf:params:rtp-hdrext:ssrc-audio-level/);
    const uri = 'urn:ietf:params:rtp-hdrext:ssrc-audio-level';
    const clockRate = track.kind === 'video' ? 90000 : 48000;
    const { id } = await this.request('produce', {
      transportId: this.#transports.send?.id,
      kind: track.kind,
      appData,
      rtpParameters: {
        codecs: [{ mimeType: `${track.kind}/${codec}`, payloadType, clockRate, parameters: {} }],
        headerExtensions: levelId ? [{ uri, id: Number(levelId), parameters: {} }] : [],
        encodings: [{ ssrc, rtx: rtxSsrc && { ssrc: rtxSsrc } }],
        rtcp: { cname: find(/cname:(\S+)/), reducedSize: true },
      },
    });
    this.#sections.send.push(
      [
        `m=${track.kind} 7 UDP/TLS/RTP/SAVPF ${payloadType} ${rtx}`.trim(),
        ...codecLines(track.kind as MediaKind, payloadType, Number(rtx)),
        `a=mid:${transceiver.mid}`,
        ...(levelId ? [`a=extmap:${levelId} ${uri}`] : []),
        'a=recvonly',
      ].join('\r\n'),
    );
    await sending.setRemoteDescription({ type: 'answer', sdp: this.#describe('send', 'passive') });
    return id;
  }

  /** Restarts ICE for one direction. */
  async restartIce(direction: 'send' | 'receive') {
    const transport = this.#transports[direction]!;
    transport.iceParameters = await this.request('restartIce', { transportId: transport.id });
    if (direction === 'send') {
      await this.sending.setLocalDescription(await this.sending.createOffer({ iceRestart: true }));
      await this.sending.setRemoteDescription({ type: 'answer', sdp: this.#describe('send', 'passive') });
    } else {
      await this.receiving.setRemoteDescription({ type: 'offer', sdp: this.#describe('receive', 'actpass') });
      await this.receiving.setLocalDescription();
    }
  }

  /** Waits for a consumer of this peer and kind, and returns it. */
  async consumer(peerId: string, kind: MediaKind) {
    for (;;) {
      const found = this.consumers.find((one) => one.peerId === peerId && one.kind === kind);
      if (found) return found;
      await new Promise((done) => setTimeout(done, 10));
    }
  }

  leave() {
    this.#socket?.close();
    this.sending?.close();
    this.receiving?.close();
  }

  #receive(socket: WebSocket, frame: Json) {
    if (frame.response) this.#answers.get(frame.id)?.(frame);
    else if (frame.notification) {
      this.notifications.push(frame);
      const { consumerId } = frame.data;
      const closed = this.consumers.findIndex(({ id }) => id === consumerId);
      if (frame.method === 'consumerClosed' && closed >= 0) this.consumers.splice(closed, 1);
    } else {
      this.#work = this.#work.then(async () => {
        await this.#consume(frame.data);
        socket.send(JSON.stringify({ response: true, id: frame.id, ok: true, data: {} }));
      });
    }
  }

  async #consume({ id, peerId, kind, rtpParameters }: Json) {
    const { receiving } = this;
    const { mid, codecs, encodings, rtcp } = rtpParameters;
    const [{ payloadType }, rtx] = codecs;
    const [{ ssrc, rtx: repeated }] = encodings;
    const sources = repeated ? [`a=ssrc-group:FID ${ssrc} ${repeated.ssrc}`] : [];
    this.#sections.receive.push(
      [
        `m=${kind} 7 UDP/TLS/RTP/SAVPF ${payloadType} ${rtx?.payloadType ?? ''}`.trim(),
        ...codecLines(kind, payloadType, rtx?.payloadType),
        `a=mid:${mid}`,
        'a=sendonly',
        `a=msid:${rtcp.cname} ${id}`,
        ...sources,
        ...[ssrc, repeated?.ssrc].flatMap((one) => (one ? [`a=ssrc:${one} cname:${rtcp.cname}`] : [])),
      ].join('\r\n'),
    );
    const first = !receiving.localDescription;
    await receiving.setRemoteDescription({ type: 'offer', sdp: this.#describe('receive', 'actpass') });
    const answer = await receiving.createAnswer();
    if (first) await this.#connectTransport('receive', answer.sdp!);
    await receiving.setLocalDescription(answer);
    const { track } = receiving.getTransceivers().find((one) => one.mid === mid)!.receiver;
    this.consumers.push({ id, peerId, kind, track });
  }

  #connectTransport(direction: 'send' | 'receive', sdp: string) {
    const [, algorithm, value] = /a=fingerprint:(\S+) (\S+)/.exec(sdp)!;
    const dtlsParameters = {
      role: direction === 'send' ? 'server' : 'client',
      fingerprints: [{ algorithm, value }],
    };
    return this.request('connectWebRtcTransport', {
      transportId: this.#transports[direction]!.id,
      dtlsParameters,
    });
  }

  /** Returns the session description of the SFU. */
  #describe(direction: 'send' | 'receive', setup: string) {
    const { iceParameters, iceCandidates, dtlsParameters } = this.#transports[direction]!;
    const [{ algorithm, value } = { algorithm: '', value: '' }] = dtlsParameters.fingerprints;
    const [candidate] = iceCandidates;
    const mids = this.#sections[direction].map((section) => /a=mid:(\S+)/.exec(section)?.[1]);
    const common = [
      'c=IN IP4 127.0.0.1',
      `a=setup:${direction === 'send' ? 'active' : setup}`,
      `a=ice-ufrag:${iceParameters.usernameFragment}`,
      `a=ice-pwd:${iceParameters.password}`,
      `a=candidate:1 1 udp 1 127.0.0.1 ${candidate?.port} typ host`,
      'a=rtcp-mux',
      'a=rtcp-rsize',
    ];
    return [
      'v=0',
      'o=- 1 1 IN IP4 0.0.0.0',
      's=-',
      't=0 0',
      'a=ice-lite',
      `a=fingerprint:${algorithm} ${value}`,
      `a=group:BUNDLE ${mids.join(' ')}`,
      ...this.#sections[direction].map((section) =>
        section.replace('\r\n', `\r\n${common.join('\r\n')}\r\n`),
      ),
      '',
    ].join('\r\n');
  }
}

function codecLines(kind: MediaKind, payloadType: number, rtx?: number) {
  if (kind === 'audio') return [`a=rtpmap:${payloadType} opus/48000/2`];
  return [
    `a=rtpmap:${payloadType} VP9/90000`,
    `a=rtcp-fb:${payloadType} nack`,
    `a=rtcp-fb:${payloadType} nack pli`,
    ...(rtx ? [`a=rtpmap:${rtx} rtx/90000`, `a=fmtp:${rtx} apt=${payloadType}`] : []),
  ];
}
