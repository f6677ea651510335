import { computed, signal } from '@preact/signals';
import type { CreateMeetSucModel } from '../api/records/meeting';
import { Events } from '../core/Events';
import { Peer } from '../media/Peer';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { type JoinOptions, Meeting } from './Meeting';
import { MeetingSession } from './MeetingSession';

/** What is sent comes and goes at once. */
function ownMedia() {
  const [cwebcam, cscreen, isMyAudioMuted] = [signal(undefined), signal(undefined), signal(true)];
  const wanted = {
    mic: computed(() => !isMyAudioMuted.value),
    webcam: computed(() => cwebcam.value !== undefined),
    screen: computed(() => cscreen.value !== undefined),
  };
  return { cmic: signal(undefined), cwebcam, cscreen, isMyAudioMuted, wanted };
}

/** A media room in which nobody else is. */
export function emptyRoom() {
  const peers = new Map<string, Peer>();
  return {
    engine: {
      own: {
        ...ownMedia(),
        events: new Events(),
        publishPrepared: async () => {},
        muteMyAudio: async () => ({ ok: true }),
        muteMyVideo: async () => ({ ok: true }),
        stopShare: async () => ({ ok: true }),
      },
      connectionState: signal('connected'),
      events: new Events(),
      signalClient: { events: new Events() },
      remote: { activeSpeakers: signal([]), peers: [] },
      devices: { names: signal({}), keepCamera() {} },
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

const withSelf = (reply: CreateMeetSucModel): CreateMeetSucModel => ({
  conf: { uuid: 'U' },
  mem: { memid: 'self', mem_type: 1 },
  ...reply,
});
const muted: JoinOptions = {
  muteOnJoin: true,
  videoOffOnJoin: true,
  goal: { to: 'meeting' },
};

/** A meeting in which the person at this device is `self`, who may have been in other rooms of it. */
export const aMeeting = (
  reply: CreateMeetSucModel = {},
  roomClient = emptyRoom(),
  meetingSession = new MeetingSession(emptyRoom),
): Meeting => new Meeting(withSelf(reply), muted, meetingSession, roomClient);

/** The same person comes in with this reply. */
export function comesIn(
  reply: CreateMeetSucModel,
  openRoom = emptyRoom,
  entry: Partial<JoinOptions> = {},
): MeetingSession {
  const meetingSession = new MeetingSession(openRoom);
  void meetingSession.switcher.enter(withSelf(reply), { ...muted, ...entry });
  return meetingSession;
}
