import { createSocket } from 'node:dgram';
import { parentPort, workerData } from 'node:worker_threads';
import { classes, DtlsServer, Message, methods, RTCDtlsTransport, RtpHeader } from 'werift';
import { WebSocket } from 'ws';
import { SRTP_PROFILES, Srtp } from '../../service/sfu/relay/Srtp';
import { clock } from '../../src/core/clock';

/*
 * A worker thread that joins a media room without a browser and sends RTP packets: `rate` packets of `size` bytes per
 * second. At the end it reports how many it has sent and how many have arrived.
 */
const { address, rate, size, seconds } = workerData as Record<'rate' | 'size' | 'seconds', number> & {
  address: string;
};
const SSRC = 4711;
const SEND_INTERVAL_MS = 5;

const signalling = new WebSocket(address, 'protoo');
await new Promise((open) => signalling.once('open', open));
let requests = 0;
const request = (method: string, data: object) =>
  // biome-ignore lint/suspicious/noExplicitAny: depends on the request
  new Promise<any>((answer) => {
    const id = ++requests;
    const listen = (text: Buffer) => {
      const frame = JSON.parse(String(text));
      if (!frame.response || frame.id !== id) return;
      signalling.off('message', listen);
      answer(frame.data);
    };
    signalling.on('message', listen);
    signalling.send(JSON.stringify({ request: true, id, method, data }));
  });

const {
  id: transportId,
  iceParameters,
  iceCandidates,
} = await request('createWebRtcTransport', { producing: true });
const certificate = await RTCDtlsTransport.SetupCertificate();
const socket = createSocket({ type: 'udp4', sendBufferSize: 4 * 1024 * 1024 });
const send = async (packet: Buffer) => socket.send(packet, iceCandidates[0].port, '127.0.0.1');
const link = {
  type: 'udp' as const,
  address: { address: '127.0.0.1', family: 'IPv4', port: 0 },
  closed: false,
  onData: (_: Buffer) => {},
  send,
  close: async () => {},
};
const dtls = new DtlsServer({
  cert: certificate.certPem,
  key: certificate.privateKey,
  signatureHash: certificate.signatureHash,
  srtpProfiles: SRTP_PROFILES,
  extendedMasterSecret: true,
  certificateRequest: true,
  transport: link,
});
const connected = new Promise((done) => dtls.onConnect.subscribe(done));
socket.on('message', (packet) => {
  if (packet[0]! >= 20 && packet[0]! < 64) link.onData(packet);
});
await request('connectWebRtcTransport', {
  transportId,
  dtlsParameters: { role: 'server', fingerprints: certificate.getFingerprints() },
});
const check = new Message(methods.BINDING, classes.REQUEST)
  .setAttribute('USERNAME', `${iceParameters.usernameFragment}:sender`)
  .addMessageIntegrity(Buffer.from(iceParameters.password))
  .addFingerprint();
send(check.bytes);
await connected;
const { id: producerId } = await request('produce', {
  transportId,
  kind: 'video',
  rtpParameters: {
    codecs: [{ mimeType: 'video/VP9', payloadType: 101, clockRate: 90000, parameters: {} }],
    headerExtensions: [],
    encodings: [{ ssrc: SSRC }],
    rtcp: { cname: 'sender', reducedSize: true },
  },
});

const srtp = new Srtp(dtls);
const payload = Buffer.alloc(size - 12);
let sent = 0;
const started = clock.elapsed();
while (sent < rate * seconds) {
  const due = Math.min(rate * seconds, (rate * (clock.elapsed() - started)) / 1000);
  for (; sent < due; sent++) {
    send(
      srtp.encryptRtp(
        new RtpHeader({ ssrc: SSRC, payloadType: 101, sequenceNumber: sent & 0xffff }),
        payload,
      ),
    );
  }
  await clock.sleep(SEND_INTERVAL_MS);
}
await clock.sleep(200);
const [{ packetCount }] = await request('getProducerStats', { producerId });
parentPort?.postMessage({ sent, arrived: packetCount });
