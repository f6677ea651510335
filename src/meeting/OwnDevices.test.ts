import { expect, test } from 'vitest';
import type { MeetingSession } from './MeetingSession';
import { aMeeting, fakeRoomClient } from './testing';

test('in the next room, uses the audio output that the user has chosen', async () => {
  let output = '';
  const enterRoom = async (meetingSession?: MeetingSession) => {
    const roomClient = fakeRoomClient();
    Object.assign(roomClient.engine.devices, {
      async setLoudSpeakerStatus(on: boolean) {
        output = on ? 'speaker' : 'earpiece';
      },
      async setAudioDeviceByDeviceId(deviceId: string) {
        output = deviceId;
      },
    });
    const meeting = aMeeting({}, roomClient, meetingSession);
    output = 'speaker'; // as the media engine does
    await meeting.own.keepAudioOutput();
    return meeting;
  };

  const { own, meetingSession } = await enterRoom();
  expect(output).toBe('earpiece');
  for (const chosen of ['bluetooth', 'earpiece', 'speaker']) {
    await own.selectAudioOutput(chosen);
    await enterRoom(meetingSession);
    expect(output).toBe(chosen);
  }
});
