import * as v from 'valibot';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import '../../tests/support/ownCamera';
import { off } from '../media/protocol';
import { type JoinRequest, SignalClient } from '../media/SignalClient';
import { SignalSocket } from '../media/SignalSocket';
import { Transports } from '../media/Transports';
import { capture } from '../platform/web/capture';
import { playAudio } from '../platform/web/sound';
import type { Consumer, Offered } from './Consumer';
import { type RtpCodecCapability, writeRtpCapabilities } from './records/rtp';
import { IceParameters, type TransportDescription } from './records/transport';
import type { ProduceOptions } from './SendTransport';

let port: number;
let meeting: AbortController;

beforeEach(async () => {
  port = await commands.startSfu();
  meeting = new AbortController();
});

afterEach(async () => {
  vi.restoreAllMocks();
  meeting.abort();
  await commands.stopSfu(port);
});

/** A member with the two connections and nothing else of the media engine. */
async function join(name: string) {
  const { signal } = meeting;
  const signalClient = new SignalClient(signal);
  const transports = new Transports(signalClient, signal);
  const consumers: Consumer[] = [];
  const offers = new Map<string, Promise<Consumer | undefined>>();
  /** The meeting may end while something is on its way. */
  const ifStillHere = (error: Error) => {
    if (!signal.aborted) throw error;
    return undefined;
  };
  signalClient.events.on('newConsumer', async ({ accept, ...offered }) => {
    const coming = transports.receiving!.consume(offered).catch(ifStillHere);
    offers.set(offered.id, coming);
    const consumer = await coming;
    if (!consumer) return;
    consumers.push(consumer);
    accept();
  });
  signalClient.events.on('consumerClosed', async ({ consumerId }) => {
    (await offers.get(consumerId))?.close();
  });
  const enter = async (need: JoinRequest) => {
    await transports.load(need);
    const { rtpCapabilities, sctpCapabilities } = transports.device;
    const request = {
      displayName: name,
      device: { name },
      appData: { mediaStatus: { ...off.mic, ...off.webcam } },
      rtpCapabilities: writeRtpCapabilities(rtpCapabilities),
      sctpCapabilities,
    };
    await transports.open(need, () => need('join', request));
  };
  expect(await signalClient.connect(await commands.sfuAddress(port, 'room', name), 5000, enter)).toBe(true);
  const find = (test: (consumer: Consumer) => boolean) =>
    expect
      .poll(() => consumers.find(test))
      .toBeDefined()
      .then(() => consumers.find(test)!);
  return { signalClient, find, sending: transports.sending!, receiving: transports.receiving! };
}

const size = { width: 960, height: 540, frameRate: 30 };
const camera = (track: MediaStreamTrack): ProduceOptions => ({
  track,
  source: 'webcam',
  appData: { source: 'webcam', mediaStatus: { video_type: 1, video_status: 1 } },
  encodings: [{ scalabilityMode: 'S3T3', maxBitrate: 5_000_000 }],
});
const microphone = async (): Promise<ProduceOptions> => ({
  track: await capture.microphone(),
  source: 'mic',
  appData: { source: 'mic', mediaStatus: { audio_type: 1, audio_status: 1 } },
  codecOptions: { opusStereo: true, opusFec: true, opusDtx: true },
});

/** A picture of this size, which changes all the time. */
function drawing(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  const timer = setInterval(() => context.fillRect(Math.random() * width, Math.random() * height, 9, 9), 50);
  meeting.signal.addEventListener('abort', () => clearInterval(timer));
  const track = canvas.captureStream().getVideoTracks()[0]!;
  track.contentHint = 'detail';
  return track;
}

const screen = (track: MediaStreamTrack): ProduceOptions => ({
  track,
  source: 'screen',
  appData: { share: true, fromDevice: 'MOBILE', mediaStatus: { share_type: 2, share_status: 1 } },
  encodings: [{ scalabilityMode: 'S1T3_KEY' }],
});

async function inbound(consumer: Consumer) {
  const reports = [...(await consumer.getStats()).values()];
  return reports.find(({ type }) => type === 'inbound-rtp') ?? {};
}

test('one member sends camera, microphone and share, and another gets them all', async () => {
  const described = vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription');
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  await Promise.all([
    zhang.sending.produce(await microphone()),
    zhang.sending.produce(camera(await capture.camera(size))),
    zhang.sending.produce(screen(drawing(800, 600))),
  ]);
  for (const subscribeType of [1, 3]) {
    await li.signalClient.request('subscribeProduce', { subscribeType, memlist: ['zhang'], spatialLayer: 2 });
  }
  const sound = await li.find(({ track }) => track.kind === 'audio');
  const share = await li.find(({ appData }) => 'share' in appData);
  const picture = await li.find(({ track, appData }) => track.kind === 'video' && !('share' in appData));
  await expect.poll(async () => (await inbound(picture)).frameWidth).toBe(960);
  await expect.poll(async () => (await inbound(share)).frameWidth).toBe(800);
  playAudio(sound.track, sound.signal);
  await expect.poll(async () => (await inbound(sound)).totalAudioEnergy).toBeGreaterThan(0);
  /** An engine that makes layers by itself would send as many whole pictures. */
  expect(JSON.stringify(described.mock.calls)).not.toContain('ssrc-group:SIM');
});

test('where the first address of the SFU leads nowhere, the next one does', async () => {
  const { request } = SignalSocket.prototype;
  vi.spyOn(SignalSocket.prototype, 'request').mockImplementation(async function (
    this: SignalSocket,
    method,
    data,
  ) {
    const answer = await request.call(this, method, data);
    const { iceCandidates } = (answer.ok && answer.value) as Partial<TransportDescription>;
    iceCandidates?.unshift({ ...iceCandidates[0]!, port: 9, priority: iceCandidates[0]!.priority + 1 });
    return answer;
  });
  const zhang = await join('zhang');
  await zhang.sending.produce(await microphone());
  await expect.poll(() => zhang.sending.peerConnectionState.value).toBe('connected');
});

test('everybody who speaks is heard', async () => {
  const li = await join('li');
  const hears = async (name: string) => {
    const speaker = await join(name);
    await speaker.sending.produce(await microphone());
    const consumer = await li.find(({ peerId }) => peerId === name);
    playAudio(consumer.track, consumer.signal);
    return consumer;
  };
  const together = await Promise.all(['zhang', 'wang', 'zhao'].map(hears));
  const later = await hears('qian');
  together[0]!.close();
  for (const consumer of [...together.slice(1), later]) {
    const heard = async () => (await inbound(consumer)).totalAudioEnergy ?? 0;
    const before = await heard();
    await expect.poll(heard).toBeGreaterThan(before);
  }
});

test('sending, changing and ending in any order leaves nothing behind', async () => {
  const negotiations = vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription');
  const sections = () =>
    [...new Set(negotiations.mock.contexts)].map(
      (connection) => (connection as RTCPeerConnection).getTransceivers().length,
    );
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  await li.signalClient.request('subscribeProduce', {
    subscribeType: 1,
    memlist: ['zhang'],
    spatialLayer: 2,
  });
  const drawn = drawing(640, 480);
  for (let round = 0; round < 10; round++) {
    const [picture, share] = await Promise.all([
      zhang.sending.produce(camera(drawn.clone())),
      zhang.sending.produce(screen(drawn.clone())),
    ]);
    const changes = Promise.allSettled([
      picture.setRtpEncodingParameters({ scaleResolutionDownBy: 8, maxBitrate: 100_000 }),
      picture.getStats(),
      picture.replaceTrack(drawn.clone()),
      share.replaceTrack(drawn.clone()),
    ]);
    if (round % 3) await changes;
    for (const producer of round % 2 ? [picture, share] : [share, picture]) {
      producer.close();
      const { mediaStatus } = { mediaStatus: { video_type: 1, video_status: 2 } } as const;
      await zhang.signalClient.request('closeProducer', {
        producerId: producer.id,
        appData: { mediaStatus },
      });
    }
  }
  /** Those of a round or two, as far as they are not quite closed yet. */
  expect(Math.max(...sections())).toBeLessThan(6);
});

test('what is refused costs only itself, and captures nothing', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  const { sending } = zhang;
  const tracks: MediaStreamTrack[] = [];
  const take = async () => {
    const track = await capture.camera(size);
    tracks.push(track);
    return track;
  };
  const ask = sending.onProduce;
  sending.onProduce = async () => Promise.reject(new Error('refused'));
  await expect(sending.produce(camera(await take()))).rejects.toThrow('refused');
  sending.onProduce = ask;
  const codec: RtpCodecCapability = {
    kind: 'video',
    mimeType: 'video/H264',
    clockRate: 90000,
    parameters: {},
    rtcpFeedback: [],
  };
  await expect(sending.produce({ ...camera(await take()), codec })).rejects.toThrow(
    'no matching codec found',
  );

  await sending.produce(camera(await capture.camera(size)));
  await li.signalClient.request('subscribeProduce', {
    subscribeType: 1,
    memlist: ['zhang'],
    spatialLayer: 2,
  });
  const picture = await li.find(({ track }) => track.kind === 'video');
  await expect.poll(async () => (await inbound(picture)).framesDecoded).toBeGreaterThan(0);

  sending.onProduce = () => new Promise(() => {});
  const stuck = sending.produce(camera(await take()));
  const waiting = sending.produce(camera(await take()));
  sending.close();
  await expect(stuck).rejects.toThrow('closed');
  await expect(waiting).rejects.toThrow('closed');
  await expect(sending.produce(camera(await take()))).rejects.toThrow('closed');
  expect(tracks.map(({ readyState }) => readyState)).toEqual(Array(5).fill('ended'));
});

test('the picture goes on after both connections have found each other anew', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  await zhang.sending.produce(camera(await capture.camera(size)));
  await li.signalClient.request('subscribeProduce', {
    subscribeType: 1,
    memlist: ['zhang'],
    spatialLayer: 2,
  });
  const picture = await li.find(({ track }) => track.kind === 'video');
  const decoded = async () => (await inbound(picture)).framesDecoded ?? 0;
  await expect.poll(decoded).toBeGreaterThan(0);
  for (const [{ signalClient }, transport] of [
    [zhang, zhang.sending],
    [li, li.receiving],
  ] as const) {
    const answer = await signalClient.request('restartIce', { transportId: transport.id });
    await transport.restartIce(v.parse(IceParameters, answer.ok && answer.value));
  }
  const before = await decoded();
  await expect.poll(decoded).toBeGreaterThan(before + 10);
  expect([zhang.sending, li.receiving].map((one) => one.peerConnectionState.value)).toEqual([
    'connected',
    'connected',
  ]);
});

/** A microphone as the SFU offers it. */
const offer = (id: string, ssrc: number): Offered => ({
  id,
  producerId: id,
  peerId: id,
  kind: 'audio',
  appData: {},
  rtpParameters: {
    codecs: [
      {
        mimeType: 'audio/opus',
        payloadType: 100,
        clockRate: 48000,
        channels: 2,
        parameters: {},
        rtcpFeedback: [],
      },
    ],
    headerExtensions: [],
    encodings: [{ active: true, ssrc }],
    rtcp: { cname: id, reducedSize: true },
  },
});

test('consumers that wait are received at once, and a bad one costs only itself', async () => {
  const { receiving } = await join('li');
  const negotiations = vi.spyOn(RTCPeerConnection.prototype, 'setRemoteDescription');
  const many = (from: number) =>
    Array.from({ length: 20 }, (_, i) => receiving.consume(offer(`m${from + i}`, from + i)));
  await Promise.all(many(1000));
  expect(negotiations).toHaveBeenCalledOnce();

  const unknown = offer('unknown', 4000);
  unknown.rtpParameters.codecs[0]!.mimeType = 'audio/unknown';
  const undecodable = receiving.consume(unknown);
  await Promise.all(many(5000));
  await expect(undecodable).rejects.toThrow('not found');

  const taken = receiving.consume(offer('taken', 1000));
  const unreadable = receiving.consume({ ...offer('a\r\nb', 3000), kind: 'audio' });
  const others = many(2000);
  await expect(taken).rejects.toThrow('ssrc 1000 is in use');
  await expect(unreadable).rejects.toThrow();
  const consumers = await Promise.all(others);
  expect(consumers.every(({ track }) => track.readyState === 'live')).toBe(true);
  expect(receiving.closed).toBe(false);
});
