import { computed, signal, untracked } from '@preact/signals';
import { GroupState } from '../../../api/records/meeting';
import { MemType } from '../../../api/records/member';
import { type ArgsOf, navigation } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { Member } from '../../../meeting/Member';
import { type ChatRoom, chatTarget } from '../../../meeting/rules/chat';
import { nameAndRole } from '../members/nameSuffix';
import type { Receiver } from './ChatInputBar';
import type { ReceiverChoice } from './routes';
import { AmbiguousReceiver, isDeviceOf, membersOf } from './trackReceivers';

/** The role and the setting that decide to whom the user may write. */
export const senderIn = ({ selfMember, settings }: Meeting) => ({
  role: selfMember.role,
  privilege: settings.value.chat_priviledge_type,
});

/** Which chat is shown, who receives the next message, and whether the user may write at all. */
export class MeetingChatViewModel {
  /** The selected tab: 0 for the meeting, 1 for the waiting room, which only a host can see. */
  readonly switchIndex = signal(0);
  readonly isSelecting = signal(false);
  /**
   * The chats whose receiver was absent when the page opened. Their messages go to everyone. The receiver stays selected
   * until then, so that messages are private again if they return.
   */
  readonly #chatsWithoutReceiver = signal<readonly ChatRoom[]>([]);

  readonly address = computed(() => {
    const { members, chat } = this.meeting;
    const chosen = { ...chat.selectedReceivers.value };
    for (const room of this.#chatsWithoutReceiver.value) chosen[room] = undefined;
    const address = chatTarget({
      ...senderIn(this.meeting),
      room: this.switchIndex.value ? MemType.waiting : MemType.meeting,
      chosen,
      host: members.hostMember.value,
    });
    const { room, receiver } = address;
    if (!(receiver instanceof Member) || receiver instanceof AmbiguousReceiver) return address;
    // a member who has left and rejoined the room is another `Member`
    const here = membersOf(this.meeting, room).find(({ memid }) => memid === receiver.memid);
    return { ...address, receiver: here ?? receiver };
  });
  readonly isWaitingRoom = computed(() => this.address.value.room === MemType.waiting);
  readonly messages = computed(() => {
    const { meetingChatList, waitingChatList } = this.meeting.chat;
    return this.isWaitingRoom.value ? waitingChatList.value : meetingChatList.value;
  });
  /** The waiting members. `undefined` if they are unknown, because the service doesn't report them to groups. */
  readonly #waiting = computed(() => {
    const { waitingRoom, groups } = this.meeting;
    const waiting = waitingRoom.waitingMembers.value;
    return groups.isMainMeeting.value || waiting.length ? waiting : undefined;
  });
  readonly haveSwitch = computed(() => {
    const { selfMember, chat } = this.meeting;
    const waitingOrMessages = this.#waiting.value ?? chat.waitingChatList.value;
    return selfMember.isHost && (this.isWaitingRoom.value || waitingOrMessages.length > 0);
  });
  readonly receiver = computed(() => this.#describe(this.address.value.receiver));

  constructor(
    private readonly meeting: Meeting,
    { switchIndex, sendToModel }: ArgsOf<'/MeetingChat'> = {},
  ) {
    this.switchIndex.value = switchIndex ?? 0;
    const room = switchIndex ? MemType.waiting : MemType.meeting;
    if (sendToModel) meeting.chat.selectReceiver(room, sendToModel);
    else
      this.#chatsWithoutReceiver.value = ([MemType.meeting, MemType.waiting] as const).filter(
        this.#hasAbsentReceiver,
      );
  }

  sendMessage = (text: string) => {
    const { chat } = this.meeting;
    const { room, receiver } = this.address.value;
    if (receiver !== 'everybody') return chat.sendChatMessage(text, room, receiver);
    chat.selectReceiver(room, undefined);
    return chat.sendChatMessage(text, room);
  };

  choose = async () => {
    const { room, receiver: selected } = this.address.value;
    this.isSelecting.value = true;
    const chosen = await navigation.open('/MeetChatSelect', { room, selected });
    this.isSelecting.value = false;
    if (!chosen) return;
    const { chat } = this.meeting;
    this.#chatsWithoutReceiver.value = this.#chatsWithoutReceiver.value.filter((one) => one !== room);
    chat.selectReceiver(room, chosen === 'everybody' ? undefined : chosen);
    chat.draft.readdress(this.receiver.value.id);
  };

  /** A member who isn't in the main meeting may be in a group, and doesn't count as absent. */
  #hasAbsentReceiver = (room: ChatRoom): boolean => {
    const { chat, groups } = this.meeting;
    const receiver = chat.selectedReceivers.value[room];
    const isMainChat = room === MemType.meeting && groups.isMainMeeting.value;
    const mayBeInGroup = isMainChat && groups.group.value.state !== GroupState.none;
    if (!receiver || mayBeInGroup || this.#mayBeIn(room, receiver)) return false;
    return !chat.draft.isWrittenFor(receiver.userid || receiver.memid);
  };

  /** Whether the receiver has a device in the room, as far as the client knows. */
  #mayBeIn(room: ChatRoom, receiver: Member): boolean {
    if (room === MemType.waiting && !this.#waiting.value) return true;
    const members = membersOf(this.meeting, room);
    return untracked(() => members.some((member) => isDeviceOf(receiver, member)));
  }

  #blockedReasonFor(receiver: Member): string | undefined {
    const { room } = this.address.value;
    if (this.#mayBeIn(room, receiver))
      return receiver instanceof AmbiguousReceiver ? '对方有多台设备，请重新选择' : undefined;
    return `${receiver.username}不在${room === MemType.waiting ? '等待室' : '会议'}中`;
  }

  #describe(receiver: ReceiverChoice | undefined): Receiver {
    const { uuid } = this.meeting;
    const isWaitingRoom = this.isWaitingRoom.value;
    const waiting = this.#waiting.value;
    if (!receiver)
      return { id: '', name: '主持人', isPrivate: true, blockedReason: '主持人不在会议中，暂时无法发送' };
    if (receiver !== 'everybody') {
      const { memid, userid } = receiver;
      return {
        id: userid || memid,
        name: nameAndRole(receiver),
        isPrivate: true,
        blockedReason: this.#blockedReasonFor(receiver),
      };
    }
    if (!isWaitingRoom) return { id: uuid, name: '所有人' };
    return {
      id: 'waitingRoom',
      name: '等待室',
      blockedReason: waiting?.length === 0 ? '等待室中没有人' : undefined,
    };
  }
}
