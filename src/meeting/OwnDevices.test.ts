import { type Signal, signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { TestTime } from '../core/TestTime';
import { aMeeting, fakeRoomClient } from './testing';

test('uses the audio output of the previous room again, but not the loudspeaker instead of a headset', async () => {
  const audioOutputType = signal('speaker');
  const setLoudSpeakerStatus = async (on: boolean) => {
    audioOutputType.value = on ? 'speaker' : 'receiver';
  };
  const { meetingSession } = aMeeting();
  const enterRoom = async () => {
    const roomClient = fakeRoomClient();
    Object.assign(roomClient.engine.devices, { audioOutputType, setLoudSpeakerStatus });
    const room = aMeeting({}, roomClient, meetingSession);
    await room.own.keepAudioOutput();
    return room;
  };

  let room = await enterRoom();
  expect(audioOutputType.value).toBe('receiver');
  for (const chosen of ['speaker', 'bluetooth', 'receiver']) {
    audioOutputType.value = chosen;
    room.close();
    // the system may choose another one between two rooms
    audioOutputType.value = chosen === 'speaker' ? 'receiver' : chosen;
    room = await enterRoom();
    expect(audioOutputType.value).toBe(chosen);
  }
});

test('tells an admitted user within 3 s that the microphone is on, and later that the camera is on, too', async () => {
  const time = new TestTime();
  const roomClient = fakeRoomClient();
  const { own: media } = roomClient.engine;
  Object.assign(media.wanted, { webcam: signal(true) });
  const { own, events } = aMeeting({}, roomClient);
  const notices: string[] = [];
  events.on('notice', ({ text }) => notices.push(text));
  (media.isMyAudioMuted as Signal<boolean>).value = false;
  void own.announceOpen();
  await time.advance(3000);
  expect(notices).toEqual(['您已进入会议，麦克风已开启']);
  (media.cwebcam as Signal<unknown>).value = {};
  await time.advance(0);
  expect(notices.slice(1)).toEqual(['您已进入会议，麦克风和摄像头已开启']);
});
