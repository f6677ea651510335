import { computed, signal } from '@preact/signals';
import type { CreateMeetSucModel } from '../api/records/meeting';
import { Events } from '../core/Events';
import { Peer } from '../media/Peer';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { type Entry, Meeting, type Surroundings } from './Meeting';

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
        muteMyAudio: async () => ({ ok: true }),
        stopShare: async () => ({ ok: true }),
      },
      connectionState: signal('connected'),
      events: new Events(),
      signalClient: { events: new Events() },
      remote: { activeSpeakers: signal([]), peers: [] },
      devices: { names: signal({}), keepCamera() {} },
      leave() {},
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

/** A meeting in which the person at this device is `self`, who may come `from` another room of it. */
export function aMeeting(
  reply: CreateMeetSucModel = {},
  surroundings: Partial<Surroundings> = {},
  from?: Meeting,
  entry?: Entry,
): Meeting {
  return new Meeting(
    { conf: { uuid: 'U' }, mem: { memid: 'self', mem_type: 1 }, ...reply },
    entry ?? { muteOnJoin: true, videoOffOnJoin: true, connecting: { name: 'connecting', to: 'meeting' } },
    { openRoom: emptyRoom, enter() {}, ...surroundings },
    from,
  );
}
