import { computed, signal } from '@preact/signals';
import type { CreateMeetSucModel } from '../api/records/meeting';
import { Events } from '../core/Events';
import { Peer } from '../media/Peer';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { type Entry, Meeting } from './Meeting';
import { Stay } from './Stay';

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
        begin: async () => {},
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
      enterAgain() {},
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
const muted: Entry = {
  muteOnJoin: true,
  videoOffOnJoin: true,
  goal: { to: 'meeting' },
};

/** A meeting in which the person at this device is `self`, who may have been in other rooms of it. */
export const aMeeting = (
  reply: CreateMeetSucModel = {},
  roomClient = emptyRoom(),
  stay = new Stay(emptyRoom),
): Meeting => new Meeting(withSelf(reply), muted, stay, roomClient);

/** The same person comes in with this reply. */
export function comesIn(reply: CreateMeetSucModel, openRoom = emptyRoom, entry: Partial<Entry> = {}): Stay {
  const stay = new Stay(openRoom);
  void stay.way.enter(withSelf(reply), { ...muted, ...entry });
  return stay;
}
