import { signal } from '@preact/signals';
import type { CreateMeetModel } from '../api/records/meeting';
import type { ChatDataModel } from '../api/records/member';
import type { MediaDevices } from '../media/MediaDevices';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { Draft } from './Draft';
import type { Invitee, RoomCall } from './Invitations';
import type { Member } from './Member';
import { Outbox } from './Outbox';
import { RoomSwitcher } from './RoomSwitcher';
import type { ChatRoom } from './rules/chat';

/** What is kept of one room, also while the person is in another. */
export class RoomState {
  /** The room as the service describes it. */
  readonly details = signal<CreateMeetModel>({});
  /** The number of the latest news that was taken here: what has ended and begun again since is news, too. */
  lastSeq?: number;
  /** The person has muted with all others, or needn't. */
  isMuteAllApplied = false;
  readonly messages = signal<readonly ChatDataModel[]>([]);
  /** Who is called by phone into this room. */
  readonly invitees = signal<readonly Invitee[]>([]);
  /** The room system that is called into this room. */
  readonly roomCall = signal<RoomCall | undefined>(undefined);
  /** The person has agreed to the cloud recording that runs, or to those on devices. */
  readonly acceptedCloudRecording = signal(false);
  readonly acceptedLocalRecording = signal(false);

  constructor() {
    this.details.subscribe(({ cloud_recording_status }) => {
      if (!cloud_recording_status) this.acceptedCloudRecording.value = false;
    });
  }
}

/** One stay in a meeting, from the join until the person leaves: what they have in all its rooms. */
export class MeetingSession {
  readonly #abortController = new AbortController();
  /** Ends when the person leaves. */
  readonly signal = this.#abortController.signal;
  readonly switcher: RoomSwitcher;
  readonly #roomStates = new Map<string, RoomState>();

  /** As which members the service has had them here: what still comes for a former one is late. */
  readonly ownMemids = new Set<string | undefined>();

  /** What the person is writing. */
  readonly draft = new Draft();
  /** What they have written in any room, until it has come back. */
  readonly outbox = new Outbox(this.signal);
  /** To whom alone they write, in each chat. */
  readonly chatReceivers = signal<{ readonly [Room in ChatRoom]?: Member }>({});
  /** Between the host and those who wait. */
  readonly waitingRoomMessages = signal<readonly ChatDataModel[]>([]);
  /** What the host has said to all rooms, the latest first, until the person puts it away. */
  readonly broadcast = signal<string | undefined>(undefined);
  /** Groups that asked the host to come, the latest first, until they were visited or put off. */
  readonly hostInvitations = signal<readonly string[]>([]);
  /** That the meeting's time is nearly up: whether the person has been told, and has seen it. */
  timeoutWarning?: 'given' | 'seen';
  /** Which camera the person has chosen. */
  camera?: Pick<MediaDevices, 'isFrontCamera' | 'chosenCamera'>;

  constructor(openRoom: () => RoomClientRepository) {
    this.switcher = new RoomSwitcher(this, openRoom);
  }

  roomState(uuid: string): RoomState {
    const room = this.#roomStates.get(uuid) ?? new RoomState();
    this.#roomStates.set(uuid, room);
    return room;
  }

  get roomStates(): Iterable<RoomState> {
    return this.#roomStates.values();
  }

  /** What was read on one side of the waiting room's door stays there. */
  clearChats() {
    this.chatReceivers.value = {};
    this.waitingRoomMessages.value = [];
    for (const { messages } of this.roomStates) messages.value = [];
  }

  end() {
    this.#abortController.abort();
  }
}
