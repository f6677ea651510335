import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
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
