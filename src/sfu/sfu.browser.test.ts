/*
 * Runs members in a real browser against an SFU that is started anew for each test. `join`
 * connects a member; what one produces reaches another as a `newConsumer` event, is consumed there
 * and put into a list that `find` polls. Whether media really flows is read from the WebRTC
 * statistics, which arrive with delay and are therefore polled. The last test hands made-up
 * streams directly to a receiving transport. All members share the signal of `meeting`, which is
 * aborted after the test.
 */
import * as v from 'valibot';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import '../../tests/support/ownCamera';
import { offStatus } from '../media/protocol';
import { type JoinRequest, SignalClient } from '../media/SignalClient';
import { SignalSocket } from '../media/SignalSocket';
import { Transports } from '../media/Transports';
import { capture } from '../platform/web/capture';
import { playAudio } from '../platform/web/sound';
import type { Consumer, OfferedStream } from './Consumer';
import { type RtpCodecCapability, writeRtpCapabilities } from './records/rtp';
import { IceParameters, type TransportDescription } from './records/transport';
import type { ProduceOptions } from './SendTransport';

let port: number;
let meeting: AbortController;

beforeEach(async () => {
  port = await commands.startSfu();
  meeting = new AbortController();
});

// The abort comes before the SFU stops, so that consumers failing because of the shutdown count as
// ended and their errors are ignored. The spies are removed first, so the cleanup runs on the real
// methods.
afterEach(async () => {
  vi.restoreAllMocks();
  meeting.abort();
  await commands.stopSfu(port);
});

/** Joins as a member that has only a signalling connection and the two transports. */
async function join(name: string) {
  const { signal } = meeting;
  const signalClient = new SignalClient(signal);
  const transports = new Transports(signalClient, signal);
  const consumers: Consumer[] = [];
  // Holds promises, not consumers, so that a close arriving while `consume` still runs can wait
  // for it and then close the result.
  const offers = new Map<string, Promise<Consumer | undefined>>();
  /** Ignores errors after the test has ended. */
  const unlessEnded = (error: Error) => {
    if (!signal.aborted) throw error;
    return undefined;
  };
  signalClient.events.on('newConsumer', async ({ accept, ...offered }) => {
    const consuming = transports.receiving!.consume(offered).catch(unlessEnded);
    // Has to be stored before the `await`, otherwise a `consumerClosed` in the meantime would find
    // nothing.
    offers.set(offered.id, consuming);
    const consumer = await consuming;
    if (!consumer) return;
    consumers.push(consumer);
    // Comes last: by now the consumer is in the list, and one that failed or came after the end of
    // the test is not accepted.
    accept();
  });
  signalClient.events.on('consumerClosed', async ({ consumerId }) => {
    // An unknown id, or a consumer given up at the end of the test, yields `undefined` and is
    // skipped.
    (await offers.get(consumerId))?.close();
  });
  const joinRoom = async (request: JoinRequest) => {
    // Must be finished before the capabilities of the device are read below.
    await transports.load(request);
    const { rtpCapabilities, sctpCapabilities } = transports.device;
    const data = {
      displayName: name,
      device: { name },
      appData: { mediaStatus: { ...offStatus.mic, ...offStatus.webcam } },
      rtpCapabilities: writeRtpCapabilities(rtpCapabilities),
      sctpCapabilities,
    };
    // The join request is passed as a callback, so `open` decides at which point of its own steps
    // it is sent.
    await transports.open(request, () => request('join', data));
  };
  expect(await signalClient.connect(await commands.sfuAddress(port, 'room', name), 5000, joinRoom)).toBe(
    true,
  );
  // Waits for the first consumer that matches, in order of arrival. The search runs a second time
  // because the poll only asserts and does not hand over what it found.
  const find = (test: (consumer: Consumer) => boolean) =>
    expect
      .poll(() => consumers.find(test))
      .toBeDefined()
      .then(() => consumers.find(test)!);
  // The transports are read only now because `joinRoom` opens them while `connect` is running.
  return { signalClient, find, sending: transports.sending!, receiving: transports.receiving! };
}

const size = { width: 960, height: 540, frameRate: 30 };
/**
 * Asks for three spatial layers in one encoding; the full width of 960 is seen only if the highest
 * one arrives.
 */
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

/** Returns a video track of a canvas that changes all the time. */
function drawnTrack(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  // A captured canvas gives a new frame only when something is drawn, so a small square is painted
  // every 50 ms, at most 20 frames per second.
  const timer = setInterval(() => context.fillRect(Math.random() * width, Math.random() * height, 9, 9), 50);
  meeting.signal.addEventListener('abort', () => clearInterval(timer));
  const track = canvas.captureStream().getVideoTracks()[0]!;
  track.contentHint = 'detail';
  return track;
}

/**
 * The key `share` in `appData` is how a receiver here tells this video from that of the camera.
 */
const screen = (track: MediaStreamTrack): ProduceOptions => ({
  track,
  source: 'screen',
  appData: { share: true, fromDevice: 'MOBILE', mediaStatus: { share_type: 2, share_status: 1 } },
  encodings: [{ scalabilityMode: 'S1T3_KEY' }],
});

/**
 * Gives an empty object as long as there is no inbound report, so a polled field is simply
 * `undefined` and the poll tries again.
 */
async function inbound(consumer: Consumer) {
  const reports = [...(await consumer.getStats()).values()];
  return reports.find(({ type }) => type === 'inbound-rtp') ?? {};
}

test('sends camera, microphone and share of one member to another', async () => {
  // The spy still calls the real method. It is set before anyone joins, so it records the
  // descriptions of both members from the start.
  const described = vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription');
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  await Promise.all([
    zhang.sending.produce(await microphone()),
    zhang.sending.produce(camera(await capture.camera(size))),
    zhang.sending.produce(screen(drawnTrack(800, 600))),
  ]);
  for (const subscribeType of [1, 3]) {
    await li.signalClient.request('subscribeProduce', { subscribeType, memlist: ['zhang'], spatialLayer: 2 });
  }
  const sound = await li.find(({ track }) => track.kind === 'audio');
  const share = await li.find(({ appData }) => 'share' in appData);
  const video = await li.find(({ track, appData }) => track.kind === 'video' && !('share' in appData));
  // A lower spatial layer would be narrower, 480 for the next one, so 960 proves that the top
  // layer gets through.
  await expect.poll(async () => (await inbound(video)).frameWidth).toBe(960);
  await expect.poll(async () => (await inbound(share)).frameWidth).toBe(800);
  playAudio(sound.track, sound.signal);
  // Energy above zero shows that there is sound in the stream, not merely that packets arrive.
  await expect.poll(async () => (await inbound(sound)).totalAudioEnergy).toBeGreaterThan(0);
  /** A browser that supports `scalabilityMode` would send three full videos instead of layers. */
  expect(JSON.stringify(described.mock.calls)).not.toContain('ssrc-group:SIM');
});

test('connects with the second ICE candidate if the first does not respond', async () => {
  // The original has to be fetched before the spy replaces it; calling the method by name inside
  // the mock would call the mock again.
  const { request } = SignalSocket.prototype;
  vi.spyOn(SignalSocket.prototype, 'request').mockImplementation(async function (
    this: SignalSocket,
    method,
    data,
  ) {
    const response = await request.call(this, method, data);
    // A failed response gives `false`, which has no `iceCandidates`, so it passes unchanged, as do
    // answers without candidates.
    const { iceCandidates } = (response.ok && response.value) as Partial<TransportDescription>;
    // Puts a copy of the first candidate in front, with port 9 and a priority one higher, so the
    // dead address is preferred and the connection must fall back to the real one.
    iceCandidates?.unshift({ ...iceCandidates[0]!, port: 9, priority: iceCandidates[0]!.priority + 1 });
    return response;
  });
  const zhang = await join('zhang');
  await zhang.sending.produce(await microphone());
  await expect.poll(() => zhang.sending.peerConnectionState.value).toBe('connected');
});

test('receives the audio of all members, also after one of them was closed', async () => {
  const li = await join('li');
  // Adds one speaker and waits until li hears of it. Audio needs no `subscribeProduce` request
  // here, unlike the video in the other tests.
  const receiveFrom = async (name: string) => {
    const speaker = await join(name);
    await speaker.sending.produce(await microphone());
    const consumer = await li.find(({ peerId }) => peerId === name);
    playAudio(consumer.track, consumer.signal);
    return consumer;
  };
  const first = await Promise.all(['zhang', 'wang', 'zhao'].map(receiveFrom));
  // The fourth speaker joins when three are already received, so the transport has to negotiate
  // again while audio is playing.
  const later = await receiveFrom('qian');
  first[0]!.close();
  for (const consumer of [...first.slice(1), later]) {
    const energy = async () => (await inbound(consumer)).totalAudioEnergy ?? 0;
    // Measured after the close, so only energy gained since then counts; a stream that fell silent
    // with the closed one would stay at this value.
    const before = await energy();
    await expect.poll(energy).toBeGreaterThan(before);
  }
});

test('reuses the media sections of closed producers', async () => {
  const negotiations = vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription');
  // `contexts` holds the connection of every call, often the same one, hence the set. Each media
  // section has one transceiver, so their number shows whether sections are reused.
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
  const drawn = drawnTrack(640, 480);
  // Two producers in each of ten rounds would leave 20 sections with the sender if none were
  // reused.
  for (let round = 0; round < 10; round++) {
    // Each producer gets its own clone, because a stopped clone leaves the source and the other
    // clones running.
    const [video, share] = await Promise.all([
      zhang.sending.produce(camera(drawn.clone())),
      zhang.sending.produce(screen(drawn.clone())),
    ]);
    // These calls may fail when their producer is closed underneath them, so the outcome of each
    // is ignored.
    const changes = Promise.allSettled([
      video.setRtpEncodingParameters({ scaleResolutionDownBy: 8, maxBitrate: 100_000 }),
      video.getStats(),
      video.replaceTrack(drawn.clone()),
      share.replaceTrack(drawn.clone()),
    ]);
    // Rounds 0, 3, 6 and 9 do not wait and close the producers while the changes are still under
    // way.
    if (round % 3) await changes;
    // Odd rounds close the camera first, even rounds the share, so that sections become free in
    // both orders.
    for (const producer of round % 2 ? [video, share] : [share, video]) {
      producer.close();
      const { mediaStatus } = { mediaStatus: { video_type: 1, video_status: 2 } } as const;
      await zhang.signalClient.request('closeProducer', {
        producerId: producer.id,
        appData: { mediaStatus },
      });
    }
  }
  /** The sections of the last one or two rounds may not be closed yet. */
  expect(Math.max(...sections())).toBeLessThan(6);
});

test('sends the same header extensions after the first track was replaced', async () => {
  const { sending } = await join('zhang');
  // Wraps the real handler, so producing works as usual while the parameters are recorded.
  const produced = vi.fn(sending.onProduce!);
  sending.onProduce = produced;
  for (let round = 0; round < 2; round++) (await sending.produce(await microphone())).close();
  const [first, second] = produced.mock.calls.map(([{ rtpParameters }]) => rtpParameters.headerExtensions);
  // Makes sure the list has content; two empty lists would also be equal.
  expect(first!.map(({ uri }) => uri)).toContain('urn:ietf:params:rtp-hdrext:ssrc-audio-level');
  expect(second).toEqual(first);
});

test('stops the track of a rejected producer, and can still send others', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  const { sending } = zhang;
  const tracks: MediaStreamTrack[] = [];
  const captureCamera = async () => {
    const track = await capture.camera(size);
    tracks.push(track);
    return track;
  };
  const { onProduce } = sending;
  sending.onProduce = async () => Promise.reject(new Error('rejected'));
  await expect(sending.produce(camera(await captureCamera()))).rejects.toThrow('rejected');
  // With the handler restored, the next failure can only come from the codec.
  sending.onProduce = onProduce;
  const codec: RtpCodecCapability = {
    kind: 'video',
    mimeType: 'video/H264',
    clockRate: 90000,
    parameters: {},
    rtcpFeedback: [],
  };
  await expect(sending.produce({ ...camera(await captureCamera()), codec })).rejects.toThrow(
    'no matching codec found',
  );

  // This track is not collected in `tracks`, since it belongs to the producer that has to succeed.
  // It shows that the two failures before did not block the transport.
  await sending.produce(camera(await capture.camera(size)));
  await li.signalClient.request('subscribeProduce', {
    subscribeType: 1,
    memlist: ['zhang'],
    spatialLayer: 2,
  });
  const video = await li.find(({ track }) => track.kind === 'video');
  await expect.poll(async () => (await inbound(video)).framesDecoded).toBeGreaterThan(0);

  // Never settles, so the first of the two calls hangs in the middle of producing and the second
  // has to wait behind it; closing must reject both.
  sending.onProduce = () => new Promise(() => {});
  const stuck = sending.produce(camera(await captureCamera()));
  const waiting = sending.produce(camera(await captureCamera()));
  sending.close();
  await expect(stuck).rejects.toThrow('closed');
  await expect(waiting).rejects.toThrow('closed');
  await expect(sending.produce(camera(await captureCamera()))).rejects.toThrow('closed');
  // Five tracks were collected: the rejected one, the one without a codec, the stuck one, the
  // waiting one and the one offered after closing.
  expect(tracks.map(({ readyState }) => readyState)).toEqual(Array(5).fill('ended'));
});

test('continues the video after an ICE restart of both transports', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  await zhang.sending.produce(camera(await capture.camera(size)));
  await li.signalClient.request('subscribeProduce', {
    subscribeType: 1,
    memlist: ['zhang'],
    spatialLayer: 2,
  });
  const video = await li.find(({ track }) => track.kind === 'video');
  const decoded = async () => (await inbound(video)).framesDecoded ?? 0;
  await expect.poll(decoded).toBeGreaterThan(0);
  // Each member restarts its own side, zhang the sending and li the receiving transport, so both
  // legs of the video are affected.
  for (const [{ signalClient }, transport] of [
    [zhang, zhang.sending],
    [li, li.receiving],
  ] as const) {
    const response = await signalClient.request('restartIce', { transportId: transport.id });
    // If the request failed, `false` is parsed, which throws and ends the test here.
    await transport.restartIce(v.parse(IceParameters, response.ok && response.value));
  }
  const before = await decoded();
  // Asks for more than ten further frames, so a few that were still under way during the restart
  // are not enough.
  await expect.poll(decoded).toBeGreaterThan(before + 10);
  expect([zhang.sending, li.receiving].map((one) => one.peerConnectionState.value)).toEqual([
    'connected',
    'connected',
  ]);
});

/** Returns an audio stream as the SFU offers it. */
const offer = (id: string, ssrc: number): OfferedStream => ({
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

test('negotiates all queued consumers at once, and only an invalid one fails', async () => {
  const { receiving } = await join('li');
  const negotiations = vi.spyOn(RTCPeerConnection.prototype, 'setRemoteDescription');
  // Calls `consume` 20 times without waiting in between; `many(1000)` takes the SSRCs 1000 to
  // 1019. The ranges in this test must not overlap, as these consumers stay open.
  const many = (from: number) =>
    Array.from({ length: 20 }, (_, i) => receiving.consume(offer(`m${from + i}`, from + i)));
  await Promise.all(many(1000));
  expect(negotiations).toHaveBeenCalledOnce();

  // `offer` builds a new object on each call, so changing the codec here does not touch the other
  // streams.
  const unknown = offer('unknown', 4000);
  unknown.rtpParameters.codecs[0]!.mimeType = 'audio/unknown';
  const undecodable = receiving.consume(unknown);
  await Promise.all(many(5000));
  await expect(undecodable).rejects.toThrow('not found');

  // 1000 is still held by the first batch. This one, the invalid one and 20 good ones are
  // requested together, so the bad ones must be sorted out without losing the rest.
  const duplicate = receiving.consume(offer('duplicate', 1000));
  // The line break in the id would end an SDP line too early.
  const invalid = receiving.consume({ ...offer('a\r\nb', 3000), kind: 'audio' });
  const others = many(2000);
  await expect(duplicate).rejects.toThrow('ssrc 1000 is in use');
  await expect(invalid).rejects.toThrow();
  const consumers = await Promise.all(others);
  expect(consumers.every(({ track }) => track.readyState === 'live')).toBe(true);
  expect(receiving.closed).toBe(false);
});
