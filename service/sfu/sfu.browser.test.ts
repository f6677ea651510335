import { afterEach, beforeEach, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { BareMember } from '../../tests/support/BareMember';

let port: number;
let members: BareMember[] = [];

beforeEach(async () => {
  port = await commands.startSfu();
});

afterEach(async () => {
  for (const member of members) member.leave();
  members = [];
  await commands.stopSfu(port);
});

async function join(name: string) {
  const member = new BareMember(name);
  members.push(member);
  await member.join(await commands.sfuAddress(port, 'room', name));
  return member;
}

/** Shows a track until its picture has this width. */
async function showsWidth(track: MediaStreamTrack, expected: number) {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = new MediaStream([track]);
  video.play();
  await new Promise<void>((done) => {
    const look = (_: number, { width }: VideoFrameCallbackMetadata) => {
      if (width === expected) done();
      else video.requestVideoFrameCallback(look);
    };
    video.requestVideoFrameCallback(look);
  });
}

const capture = () =>
  navigator.mediaDevices.getUserMedia({ audio: true, video: { width: 960, height: 540 } });
const webcam = { source: 'webcam', mediaStatus: { video_type: 1, video_status: 1 } };
const mic = { source: 'mic', mediaStatus: { audio_type: 1, audio_status: 1 } };

test('one sees and hears the other', async () => {
  const [zhang, li] = await Promise.all([join('zhang'), join('li')]);
  const stream = await capture();
  await zhang.publish(stream.getAudioTracks()[0]!, mic);
  await zhang.publish(stream.getVideoTracks()[0]!, webcam, 'L3T3_KEY');
  await li.request('subscribeProduce', { subscribeType: 1, memlist: ['zhang'], spatialLayer: 2 });
  const { track } = await li.consumer('zhang', 'video');
  await showsWidth(track, 960);
  const sound = await li.consumer('zhang', 'audio');
  const audio = new Audio();
  audio.srcObject = new MediaStream([sound.track]);
  audio.play();
  await expect
    .poll(async () => {
      const stats = [...(await li.receiving.getStats(sound.track)).values()];
      return stats.find(({ type }) => type === 'inbound-rtp')?.totalAudioEnergy;
    })
    .toBeGreaterThan(0);
});
