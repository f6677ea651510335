import { computed, signal } from '@preact/signals';
import type { CreateMeetSucModel } from '../api/records/meeting';
import { Events } from '../core/Events';
import { Peer } from '../media/Peer';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { type JoinOptions, Meeting } from './Meeting';
import { MeetingSession } from './MeetingSession';

/** Replaces `OwnMedia`. The sources switch on and off at once, without devices. */
function ownMedia() {
  const [cwebcam, cscreen, isMyAudioMuted] = [signal(undefined), signal(undefined), signal(true)];
  const wanted = {
    mic: computed(() => !isMyAudioMuted.value),
    webcam: computed(() => cwebcam.value !== undefined),
    screen: computed(() => cscreen.value !== undefined),
  };
  return { cmic: signal(undefined), cwebcam, cscreen, isMyAudioMuted, wanted };
}

/** A client that is connected to an empty media room. */
export function fakeRoomClient() {
  const peers = new Map<string, Peer>();
  return {
    engine: {
      own: {
        ...ownMedia(),
        events: new Events(),
        retractAnnouncement: async () => {},
        muteMyAudio: async () => ({ ok: true }),
        muteMyVideo: async () => ({ ok: true }),
        stopShare: async () => ({ ok: true }),
      },
      connectionState: signal('connected'),
      events: new Events(),
      signalClient: { events: new Events() },
      remote: { activeSpeakers: signal([]), peers: [] },
      devices: {
        names: signal({}),
        audioOutputType: signal('receiver'),
        keepCamera() {},
        async setLoudSpeakerStatus() {},
      },
      leave() {},
      rejoin() {},
      changeDisplayName() {},
    },
    cameraViews: { setPaused() {}, shown: signal(new Map()) },
    shareViews: { shown: signal(new Map()) },
    getMember(id: string) {
      const peer = peers.get(id) ?? new Peer(id);
      peers.set(id, peer);
      return peer;
    },
    joinMeetingWithParams: async () => {},
  } as unknown as RoomClientRepository;
}

/** Adds the room `U` and the member `self` to a join reply, unless it has others. */
const withDefaults = (reply: CreateMeetSucModel): CreateMeetSucModel => ({
  conf: { uuid: 'U' },
  mem: { memid: 'self', mem_type: 1 },
  ...reply,
});
const MUTED: JoinOptions = {
  muteOnJoin: true,
  videoOffOnJoin: true,
  goal: { to: 'meeting' },
};

/** Creates a meeting without joining it. The user is the member `self`. */
export const aMeeting = (
  reply: CreateMeetSucModel = {},
  roomClient = fakeRoomClient(),
  meetingSession = new MeetingSession(fakeRoomClient),
): Meeting => new Meeting(withDefaults(reply), MUTED, meetingSession, roomClient);

/** Joins a meeting as `self`, after the service has responded with `reply`. */
export function joinWith(
  reply: CreateMeetSucModel,
  createRoomClient = fakeRoomClient,
  options: Partial<JoinOptions> = {},
): MeetingSession {
  const meetingSession = new MeetingSession(createRoomClient);
  void meetingSession.switcher.enter(withDefaults(reply), { ...MUTED, ...options });
  return meetingSession;
}
