import { computed, signal, untracked } from '@preact/signals';
import { MemType } from '../../../api/records/member';
import { type ArgsOf, navigation } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
import { type ChatRoom, chatAddress, mayWriteTo } from '../../../meeting/rules/chat';
import { nameAndRole } from '../members/nameSuffix';
import type { Receiver } from './ChatInputBar';
import type { Chosen } from './routes';

/** What decides to whom the person may write. */
export const writerIn = ({ selfMember, settings }: Meeting) => ({
  role: selfMember.role,
  privilege: settings.value.chat_priviledge_type,
});

/** By `memid`, who was there when somebody was chosen: a device on which that user joins later takes the place of theirs. */
const thereBefore = new WeakMap<Member, ReadonlySet<string>>();

/** The chats of a meeting for one person: which is shown, who gets the next words, and whether there may be any. */
export class MeetingChatViewModel {
  /** 0 the meeting's chat, 1 that with the waiting room, if the person may have that. */
  readonly switchIndex = signal(0);
  readonly isSelecting = signal(false);

  readonly address = computed(() => {
    const { members, chat } = this.meeting;
    const address = chatAddress({
      ...writerIn(this.meeting),
      room: this.switchIndex.value ? MemType.waiting : MemType.meeting,
      chosen: chat.chosen.value,
      host: members.hostMember.value,
    });
    const { room, receiver } = address;
    if (!receiver || receiver === 'everybody') return address;
    return { ...address, receiver: this.#whoIsHere(room, receiver) ?? receiver };
  });
  readonly isWaitingRoom = computed(() => this.address.value.room === MemType.waiting);
  readonly messages = computed(() => {
    const { meetingChatList, waitingChatList } = this.meeting.chat;
    return this.isWaitingRoom.value ? waitingChatList.value : meetingChatList.value;
  });
  /** Unknown in a group: nobody tells there who waits, and the service knows. */
  readonly #waiting = computed(() => {
    const { waitingRoom, groups } = this.meeting;
    const waiting = waitingRoom.waitingMembers.value;
    return groups.isMainMeeting.value || waiting.length ? waiting : undefined;
  });
  readonly haveSwitch = computed(() => {
    const { selfMember, chat } = this.meeting;
    const atTheDoor = this.#waiting.value ?? chat.waitingChatList.value;
    return selfMember.isHost && (this.isWaitingRoom.value || atTheDoor.length > 0);
  });
  readonly receiver = computed(() => this.#describe(this.address.value.receiver));

  constructor(
    private readonly meeting: Meeting,
    { switchIndex, sendToModel }: ArgsOf<'/MeetingChat'> = {},
  ) {
    this.switchIndex.value = switchIndex ?? 0;
    const { chat } = meeting;
    if (sendToModel || !chat.draft.text.value) chat.chosen.value = {};
    if (sendToModel) this.#writeTo(MemType.meeting, sendToModel);
  }

  sendMessage = (text: string) => {
    const { room, receiver } = this.address.value;
    return this.meeting.chat.sendChatMessage(text, room, receiver === 'everybody' ? undefined : receiver);
  };

  choose = async () => {
    const { room, receiver: selected } = this.address.value;
    this.isSelecting.value = true;
    const chosen = await navigation.open('/MeetChatSelect', { room, selected });
    this.isSelecting.value = false;
    if (!chosen) return;
    this.#writeTo(room, chosen === 'everybody' ? undefined : chosen);
    this.meeting.chat.draft.readdress(this.receiver.value.id);
  };

  #writeTo(room: ChatRoom, receiver: Member | undefined) {
    const { chat } = this.meeting;
    if (receiver) thereBefore.set(receiver, new Set(this.#here(room).map(({ memid }) => memid)));
    chat.chosen.value = { ...chat.chosen.value, [room]: receiver };
  }

  #here(room: ChatRoom): readonly Member[] {
    const { members, waitingRoom } = this.meeting;
    return room === MemType.waiting ? waitingRoom.waitingMembers.value : members.find([], (all) => all);
  }

  /**
   * The same person as they are there now: who has come back has another `memid`, and the one before may still stand in
   * the list.
   */
  #whoIsHere(room: ChatRoom, receiver: Member): Member | undefined {
    const { memid, userid } = receiver;
    const here = this.#here(room);
    const writer = writerIn(this.meeting);
    return untracked(() => {
      const devices = here.filter((one) => userid && one.userid === userid && mayWriteTo(writer, one));
      const before = thereBefore.get(receiver);
      const latest = devices.filter((one) => before && !before.has(one.memid)).pop();
      return latest ?? here.find((one) => one.memid === memid) ?? devices[0];
    });
  }

  #describe(receiver: Chosen | undefined): Receiver {
    const { uuid, members } = this.meeting;
    const isWaitingRoom = this.isWaitingRoom.value;
    const waiting = this.#waiting.value;
    if (!receiver)
      return { id: '', name: '主持人', isAlone: true, refusal: '主持人不在会议中，暂时无法发送' };
    if (receiver !== 'everybody') {
      const { memid, userid, username } = receiver;
      const isHere = isWaitingRoom
        ? !waiting || waiting.some((one) => one.memid === memid)
        : members.getMemberModel(memid);
      const refusal = isHere ? undefined : `${username}不在${isWaitingRoom ? '等待室' : '会议'}中`;
      return { id: userid || memid, name: nameAndRole(receiver), isAlone: true, refusal };
    }
    if (!isWaitingRoom) return { id: uuid, name: '所有人' };
    return {
      id: 'waitingRoom',
      name: '等待室',
      refusal: waiting?.length === 0 ? '等待室中没有人' : undefined,
    };
  }
}
