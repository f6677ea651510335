import { signal } from '@preact/signals';
import type { CreateMeetModel } from '../api/records/meeting';
import type { ChatDataModel } from '../api/records/member';
import type { MediaDevices } from '../media/MediaDevices';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { Draft } from './Draft';
import type { Invitee, RoomCall } from './Invitations';
import type { Member } from './Member';
import { Outbox } from './Outbox';
import type { ChatRoom } from './rules/chat';
import { Way } from './Way';

/** What is kept of one room, also while the person is in another. */
export class RoomMemory {
  /** The room as the service describes it. */
  readonly details = signal<CreateMeetModel>({});
  /** The number of the latest news that was taken here: what has ended and begun again since is news, too. */
  lastSeq?: number;
  /** The person has muted with all others, or needn't. */
  isMuteAllHeeded = false;
  readonly written = signal<readonly ChatDataModel[]>([]);
  /** Who is called by phone into this room. */
  readonly invitees = signal<readonly Invitee[]>([]);
  /** The room system that is called into this room. */
  readonly roomCall = signal<RoomCall | undefined>(undefined);
  /** The person has agreed to the cloud recording that runs, or to those on devices. */
  readonly agreedToCloud = signal(false);
  readonly agreedToLocal = signal(false);

  constructor() {
    this.details.subscribe(({ cloud_recording_status }) => {
      if (!cloud_recording_status) this.agreedToCloud.value = false;
    });
  }
}

/** One stay in a meeting, from the join until the person leaves: what they have in all its rooms. */
export class Stay {
  readonly #life = new AbortController();
  /** Ends when the person leaves. */
  readonly signal = this.#life.signal;
  readonly way: Way;
  readonly #rooms = new Map<string, RoomMemory>();

  /** As which members the service has had them here: what still comes for a former one is late. */
  readonly memids = new Set<string | undefined>();

  /** What the person is writing. */
  readonly draft = new Draft();
  /** What they have written in any room, until it has come back. */
  readonly outbox = new Outbox(this.signal);
  /** To whom alone they write, in each chat. */
  readonly receivers = signal<{ readonly [Room in ChatRoom]?: Member }>({});
  /** Between the host and those who wait. */
  readonly writtenAtTheDoor = signal<readonly ChatDataModel[]>([]);
  /** What the host has said to all rooms, the latest first, until the person puts it away. */
  readonly broadcast = signal<string | undefined>(undefined);
  /** Groups that asked the host to come, the latest first, until they were visited or put off. */
  readonly groupCalls = signal<readonly string[]>([]);
  /** That the meeting's time is nearly up: whether the person has been told, and has seen it. */
  timeoutWarning?: 'given' | 'seen';
  /** Which camera the person has chosen. */
  camera?: Pick<MediaDevices, 'isFrontCamera' | 'chosenCamera'>;

  constructor(openRoom: () => RoomClientRepository) {
    this.way = new Way(this, openRoom);
  }

  room(uuid: string): RoomMemory {
    const room = this.#rooms.get(uuid) ?? new RoomMemory();
    this.#rooms.set(uuid, room);
    return room;
  }

  get rooms(): Iterable<RoomMemory> {
    return this.#rooms.values();
  }

  /** What was read on one side of the waiting room's door stays there. */
  passDoor() {
    this.receivers.value = {};
    this.writtenAtTheDoor.value = [];
    for (const { written } of this.rooms) written.value = [];
  }

  end() {
    this.#life.abort();
  }
}
