import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { BareMember } from '../../tests/support/BareMember';
import '../../tests/support/ownCamera';

let port: number;
let room = 0;
let members: BareMember[] = [];
let captured: MediaStream;

beforeAll(async () => {
  port = await commands.startSfu();
});
afterAll(() => commands.stopSfu(port));

beforeEach(async () => {
  room++;
  captured = await navigator.mediaDevices.getUserMedia({ audio: true, video: { width: 960, height: 540 } });
});

afterEach(async () => {
  for (const track of captured.getTracks()) track.stop();
  for (const member of members) member.leave();
  members = [];
});

const address = (name: string) => commands.sfuAddress(port, String(room), name);

async function join(name: string, url?: string) {
  const member = new BareMember(name);
  members.push(member);
  await member.join(url ?? (await address(name)));
  return member;
}

const publishMicrophone = (member: BareMember) =>
  member.publish(captured.getAudioTracks()[0]!, {
    source: 'mic',
    mediaStatus: { audio_type: 1, audio_status: 1 },
  });

const publishCamera = (member: BareMember) =>
  member.publish(
    captured.getVideoTracks()[0]!,
    { source: 'webcam', mediaStatus: { video_type: 1, video_status: 1 } },
    'L3T3_KEY',
  );

const watch = (member: BareMember, peerId: string, spatialLayer = 2) =>
  member.request('subscribeProduce', { subscribeType: 1, memlist: [peerId], spatialLayer });

/** Plays a track until a frame has this width. */
async function waitForWidth(track: MediaStreamTrack, expected: number) {
  const video = document.createElement('video');
  video.muted = video.autoplay = true;
  video.srcObject = new MediaStream([track]);
  await new Promise<void>((done) => {
    const check = (_: number, { width }: VideoFrameCallbackMetadata) => {
      if (width === expected) done();
      else video.requestVideoFrameCallback(check);
    };
    video.requestVideoFrameCallback(check);
  });
  video.srcObject = null;
}

async function received(member: BareMember, track: MediaStreamTrack) {
  const stats = [...(await member.receiving.getStats(track)).values()];
  return stats.find(({ type }) => type === 'inbound-rtp');
}

test('forwards audio and video, and reports who speaks', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  const microphone = await publishMicrophone(zhang);
  await publishCamera(zhang);
  await watch(li, 'zhang');
  const camera = await li.consumer('zhang', 'video');
  await waitForWidth(camera.track, 960);
  const sound = await li.consumer('zhang', 'audio');
  const audio = new Audio();
  audio.srcObject = new MediaStream([sound.track]);
  audio.play();
  await expect.poll(async () => (await received(li, sound.track)).totalAudioEnergy).toBeGreaterThan(0);

  const speakers = () =>
    li.notifications.filter(({ method }) => method === 'activeSpeaker').map(({ data }) => data);
  await expect.poll(speakers).toContainEqual([{ peerId: 'zhang' }]);
  await zhang.request('pauseProducer', { producerId: microphone });
  await expect.poll(() => speakers().pop()).toEqual([]);

  const [sent] = await zhang.request('getProducerStats', { producerId: microphone });
  expect(sent).toMatchObject({ type: 'inbound-rtp', packetsLost: 0 });
  expect(sent.packetCount).toBeGreaterThan(10);
});

test('forwards the requested layer, and nothing after "unsubscribeProduce"', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  const producerId = await publishCamera(zhang);
  await watch(li, 'zhang', 0);
  const { id, track } = await li.consumer('zhang', 'video');
  await waitForWidth(track, 240);
  await li.request('setConsumerPreferredLayers', { consumerId: id, spatialLayer: 2, temporalLayer: 2 });
  await waitForWidth(track, 960);
  await li.request('setConsumerPreferredLayers', { consumerId: id, spatialLayer: 1, temporalLayer: 2 });
  await waitForWidth(track, 480);

  await li.request('unsubscribeProduce', { subscribeType: 1, memlist: ['zhang'] });
  await expect
    .poll(() => li.notifications)
    .toContainEqual(expect.objectContaining({ data: { consumerId: id } }));
  const unwatched = {
    notification: true,
    method: 'subscribedStatus',
    data: { producerId, subscribedStatus: 0 },
  };
  await expect.poll(() => zhang.notifications).toContainEqual(unwatched);
});

test('forwards the recorded media of simulated members', async () => {
  await commands.addSfuSource(port, String(room), 'stranger', { camera: true, microphone: true });
  const zhang = await join('zhang');
  await watch(zhang, 'stranger');
  const { track } = await zhang.consumer('stranger', 'video');
  await waitForWidth(track, 640);
  const frames = async () => (await received(zhang, track)).framesDecoded;
  await expect.poll(frames).toBeGreaterThan(80);
  const sound = await zhang.consumer('stranger', 'audio');
  await expect.poll(async () => (await received(zhang, sound.track)).packetsReceived).toBeGreaterThan(10);
  expect(zhang.notifications).toContainEqual(expect.objectContaining({ data: [{ peerId: 'stranger' }] }));
});

test('continues the video while 5 % of the packets are lost', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  await publishCamera(zhang);
  await watch(li, 'zhang');
  const { track } = await li.consumer('zhang', 'video');
  await waitForWidth(track, 960);
  for (const { name } of [zhang, li]) await commands.loseSfuMedia(port, name, 0.05);
  const { framesDecoded } = await received(li, track);
  const now = () => received(li, track);
  await expect.poll(async () => (await now()).retransmittedPacketsReceived).toBeGreaterThan(0);
  await expect.poll(async () => (await now()).framesDecoded).toBeGreaterThan(framesDecoded + 20);
});

test('connects while 12.5 % of the packets are lost', async () => {
  const all = await Promise.all([...'abcdefgh'].map((name) => join(name)));
  await Promise.all(all.map(({ name }) => commands.loseSfuMedia(port, name, 0.125)));
  await Promise.all(all.map(publishMicrophone));
  const receivesAudio = async (member: BareMember, i: number) => {
    const { track } = await member.consumer(all.at(i - 1)!.name, 'audio');
    await expect.poll(async () => (await received(member, track))?.packetsReceived).toBeGreaterThan(0);
  };
  await Promise.all(all.map(receivesAudio));
});

test('continues the video after a lost socket, an ICE restart and an outage', async () => {
  const url = await address('li');
  const [zhang, li] = await Promise.all([join('zhang'), join('li', url)]);
  await publishCamera(zhang);
  await watch(li, 'zhang');
  const { track } = await li.consumer('zhang', 'video');
  await waitForWidth(track, 960);

  await li.closeSocket();
  await publishMicrophone(zhang);
  await li.connect(url);
  await li.consumer('zhang', 'audio');
  await waitForWidth(track, 960);

  await li.restartIce('receive');
  await zhang.restartIce('send');
  await waitForWidth(track, 960);

  await commands.dropSfuNetwork(port, 'zhang', 1);
  const before = (await received(li, track)).framesDecoded;
  await expect.poll(async () => (await received(li, track)).framesDecoded).toBeGreaterThan(before + 20);
});
