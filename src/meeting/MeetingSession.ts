import { signal } from '@preact/signals';
import type { CreateMeetModel } from '../api/records/meeting';
import type { ChatDataModel } from '../api/records/member';
import { queue } from '../core/queue';
import { userDefault } from '../core/UserDefault';
import type { AudioDeviceType, MediaDevices } from '../media/MediaDevices';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { Draft } from './Draft';
import type { Invitee, RoomCall } from './Invitations';
import type { Member } from './Member';
import { Outbox } from './Outbox';
import type { MessageDataModel } from './push/message';
import { RoomSwitcher } from './RoomSwitcher';

/** The state of one room that is kept while the user is in another one. */
export class RoomState {
  /** The service's record of the room. */
  readonly details = signal<CreateMeetModel>({});
  /**
   * The number of the last push message that was applied here. Later ones are fetched when the user returns. Example: a
   * recording has ended, and another one has started.
   */
  lastSeq?: number;
  /** The user was muted with everyone else, or is exempt. See `Meeting.applyMuteAll`. */
  isMuteAllApplied = false;
  readonly messages = signal<readonly ChatDataModel[]>([]);
  /** The receiver of private messages. Without one, messages go to everyone in the room. */
  readonly chatReceiver = signal<Member>();
  /** People who are being called by phone. */
  readonly invitees = signal<readonly Invitee[]>([]);
  /** The room system that is being called. */
  readonly roomCall = signal<RoomCall | undefined>(undefined);
  /** The user has accepted that the meeting is recorded in the cloud. */
  readonly acceptedCloudRecording = signal(false);
  /** The user has accepted that members record the meeting on their devices. */
  readonly acceptedLocalRecording = signal(false);

  constructor() {
    this.details.subscribe(({ cloud_recording_status }) => {
      if (!cloud_recording_status) this.acceptedCloudRecording.value = false;
    });
  }
}

/** The state that all rooms of a meeting share, from joining to leaving. */
export class MeetingSession {
  readonly #abortController = new AbortController();
  /** Aborted when the user leaves the meeting. */
  readonly signal = this.#abortController.signal;
  readonly switcher: RoomSwitcher;
  readonly #roomStates = new Map<string, RoomState>();

  /** Follows the host's moves one after the other, because the client may have to check each of them. */
  readonly moveQueue = queue();
  /** All member ids that the user has had so far. A push message for an earlier one is out of date. */
  readonly ownMemids: Set<string | undefined>;
  /**
   * Whether the member list that a waiting user gets contains the user. That depends on the service. `undefined` as
   * long as it is unknown.
   */
  listsWaitingUser?: boolean;

  readonly draft = new Draft();
  /** The user's chat messages from all rooms, until the push channel has returned them. */
  readonly outbox = new Outbox(this.signal);
  /** The chat between the host and the waiting members. */
  readonly waitingRoomMessages = signal<readonly ChatDataModel[]>([]);
  /** The waiting member who receives the host's messages. Without one, they go to all waiting members. */
  readonly waitingRoomReceiver = signal<Member>();
  /**
   * The texts of the host's broadcasts to all rooms, one per line, the latest first. `undefined` once the user has closed
   * them.
   */
  readonly broadcast = signal<string | undefined>(undefined);
  /** The groups that have invited the host, the latest first, until the host joins them or declines. */
  readonly hostInvitations = signal<readonly string[]>([]);
  /** Whether the user was warned that the meeting's time is nearly up, and has read that. */
  timeoutWarning?: 'given' | 'seen';
  /** The camera that the user has chosen. */
  camera?: Pick<MediaDevices, 'isFrontCamera' | 'chosenCamera'>;
  /** The audio output of the current room, or before the first one that of the user's settings. */
  audioOutputType: AudioDeviceType = userDefault.joinMeetSpeakerOpen.value ? 'speaker' : 'receiver';

  constructor(createRoomClient: () => RoomClientRepository, previous?: MeetingSession) {
    this.switcher = new RoomSwitcher(this, createRoomClient);
    this.ownMemids = new Set(previous?.ownMemids);
    this.listsWaitingUser = previous?.listsWaitingUser;
  }

  /** Applies push messages. If one of them moves the user, the next ones are for the new room. */
  receive(messages: readonly MessageDataModel[]) {
    for (const message of messages) this.switcher.room.peek()?.inbox.receive([message]);
  }

  roomState(uuid: string): RoomState {
    const room = this.#roomStates.get(uuid) ?? new RoomState();
    this.#roomStates.set(uuid, room);
    return room;
  }

  get roomStates(): Iterable<RoomState> {
    return this.#roomStates.values();
  }

  /** Messages from the meeting aren't shown in the waiting room, nor the other way round. */
  clearChats() {
    this.waitingRoomMessages.value = [];
    for (const { messages } of this.roomStates) messages.value = [];
  }

  end() {
    this.#abortController.abort();
  }
}
