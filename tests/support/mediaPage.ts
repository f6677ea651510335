import { Engine } from '../../src/media/Engine';
import { RoomClientRepository } from '../../src/media/RoomClientRepository';
import { BareMember } from './BareMember';

export { isAudioBlocked } from '../../src/platform/web/sound';

const media = {
  video: { appData: { source: 'webcam', mediaStatus: { video_type: 1, video_status: 1 } }, mode: 'L3T3_KEY' },
  audio: { appData: { source: 'mic', mediaStatus: { audio_type: 1, audio_status: 1 } }, mode: undefined },
};

/** Joins the media room and publishes the camera or the microphone. */
export async function publish(address: string, kind: 'video' | 'audio') {
  const member = new BareMember('publisher');
  await member.join(address);
  const video = { width: 960, height: 540 };
  const stream = await navigator.mediaDevices.getUserMedia(kind === 'video' ? { video } : { audio: true });
  const { appData, mode } = media[kind];
  await member.publish(stream.getTracks()[0]!, appData, mode);
}

const findRoom = async () => undefined;

/** Joins the media room with the application's engine. `isOn` switches on both the microphone and the camera. */
export function join(address: string, isOn = false) {
  const engine = new Engine();
  engine.remote.isRoomVisible.value = true;
  return engine.connect(address, { displayName: 'member', microphoneOn: isOn, cameraOn: isOn, findRoom });
}

/**
 * Both functions return the milliseconds from joining to the first frame: `bare` for a minimal client, and `engine` for
 * the application's own.
 */
export const timeToFirstFrame = {
  async bare(address: string) {
    const start = performance.now();
    const member = new BareMember('viewer');
    await member.join(address);
    member.request('subscribeProduce', { subscribeType: 1, memlist: ['publisher'], spatialLayer: 0 });
    const { track } = await member.consumer('publisher', 'video');
    await isSeen(track);
    member.leave();
    return performance.now() - start;
  },

  async engine(address: string) {
    const start = performance.now();
    const room = new RoomClientRepository(new Engine());
    const off = { microphoneOn: false, cameraOn: false };
    await room.engine.connect(address, { displayName: 'viewer', ...off, findRoom });
    const { videoConsumer } = room.getMember('publisher');
    void room.cameraViews.add('publisher', 0, room.engine.signal);
    const track = await new Promise<MediaStreamTrack>((come) => {
      videoConsumer.subscribe((consumer) => consumer && come(consumer.track));
    });
    await isSeen(track);
    room.engine.leave(2);
    return performance.now() - start;
  },
};

function isSeen(track: MediaStreamTrack) {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = new MediaStream([track]);
  void video.play();
  return new Promise((seen) => video.requestVideoFrameCallback(seen));
}
