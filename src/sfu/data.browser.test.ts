/*
 * Connects a `RecvTransport` to a second `RTCPeerConnection` in the same browser and sends one
 * message over a negotiated data channel. The SFU's side makes an ordinary SDP offer, which
 * `describe` turns into transport parameters; a spy catches the transport's answer, which goes
 * back to that side as SDP.
 */
import { expect, test, vi } from 'vitest';
import { RecvTransport } from './RecvTransport';
import type { TransportDescription } from './records/transport';
import { parseSdp } from './sdp/local';

/** Returns the transport of a second peer connection, which replaces the SFU in this test. */
async function describe(sfu: RTCPeerConnection): Promise<TransportDescription> {
  // While capture is allowed, browsers put real addresses instead of mDNS names into host
  // candidates.
  await navigator.mediaDevices.getUserMedia({ audio: true });
  await sfu.setLocalDescription();
  await expect.poll(() => sfu.iceGatheringState).toBe('complete');
  const [section] = parseSdp(sfu.localDescription!.sdp).media;
  const [candidate] = section!.candidates!;
  return {
    id: 't',
    iceParameters: {
      usernameFragment: String(section!.iceUfrag),
      password: section!.icePwd!,
      iceLite: false,
    },
    iceCandidates: [{ ...candidate!, type: 'host', protocol: 'udp', tcpType: undefined }],
    dtlsParameters: {
      role: 'auto',
      fingerprints: [{ algorithm: section!.fingerprint!.type, value: section!.fingerprint!.hash }],
    },
    sctpParameters: { port: 5000, OS: 1024, MIS: 1024, maxMessageSize: 262144 },
  };
}

test('receives the messages of a data channel, and closes together with the channel', async () => {
  const sfu = new RTCPeerConnection();
  const sender = sfu.createDataChannel('chat', { negotiated: true, id: 3 });
  const transport = new RecvTransport(await describe(sfu), { codecs: [], headerExtensions: [] });
  transport.onConnect = async () => {};
  const offered = {
    id: 'd',
    dataProducerId: 'p',
    label: 'chat',
    sctpStreamParameters: { streamId: 3 },
    appData: {},
  };
  // Set only after `describe`, so the first recorded call is the transport's answer and not the
  // SFU's offer.
  const described = vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription');
  const consumer = await transport.consumeData(offered);
  const answer = described.mock.calls[0]![0]!.sdp!;
  const heard: string[] = [];
  consumer.channel.onmessage = ({ data }) => heard.push(data);
  // The offer named its section "0", and an answer must repeat that name. With one group in the
  // pattern, `$10` means group 1 followed by a 0: "mid:datachannel" becomes "mid:0".
  await sfu.setRemoteDescription({
    type: 'answer',
    sdp: answer.replace(/(mid:|BUNDLE )datachannel/g, '$10'),
  });
  await expect.poll(() => sender.readyState).toBe('open');
  sender.send('hello');
  await expect.poll(() => heard).toEqual(['hello']);
  sfu.close();
  transport.close();
  expect(consumer.closed).toBe(true);
});
