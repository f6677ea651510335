import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { MeetGroupInfo } from '../../../../api/records/meeting';
import { type ChatDataModel, MemType } from '../../../../api/records/member';
import { Attempts } from '../../../../core/abortSignals';
import { clock } from '../../../../core/clock';
import { userDefault } from '../../../../core/UserDefault';
import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { seenMembers } from '../../members/seenMembers';
import { seenValue } from '../../seenValue';
import { ScheduledRoomMove } from '../ScheduledRoomMove';

const CHAT_CARD_MS = 5000;

/** The contents of the room's cards. A card is hidden while its value is `undefined`. */
export class NoticeCards {
  /** The waiting members when the user closed their card. When the list changes, the card returns. */
  readonly #hiddenWaiting = signal<unknown>();
  /** The raised hands when the user closed their card. When the list changes, the card returns. */
  readonly #hiddenHands = signal<unknown>();
  readonly #postponed = signal(false);
  readonly #chat = signal<ChatDataModel>();
  readonly #chatTimer: Attempts;
  /** The members whom the button 准入 (admit) on the card admits. */
  readonly seenWaiting: () => readonly Member[];
  readonly #seenChat: () => NoticeCards['chat']['value'];
  readonly moveToMain: ScheduledRoomMove;
  readonly moveToGroup: ScheduledRoomMove;

  readonly isLeading = computed(() => this.meeting.selfMember.isLeading);

  readonly waiting = computed(() => {
    const { waitingMembers } = this.meeting.waitingRoom;
    const [first] = waitingMembers.value;
    if (!first || !this.isLeading.value || this.#hiddenWaiting.value === waitingMembers.value)
      return undefined;
    const { length } = waitingMembers.value;
    return this.#isVisibleToOthers
      ? { name: '等待室', text: `${length}人正在等待` }
      : { name: first.username, text: `等${length}人已进入等待室` };
  });

  /** The number of raised hands. An attendee has this card only while their own hand is up. */
  readonly hands = computed(() => {
    const { members, selfMember } = this.meeting;
    const raisedHands = members.handsUpMembers.value;
    const isRelevant = this.isLeading.value ? raisedHands.length > 0 : selfMember.isHandUp;
    return isRelevant && this.#hiddenHands.value !== raisedHands ? raisedHands.length : undefined;
  });

  readonly chat = computed(() => {
    const message = this.#chat.value;
    if (!message) return undefined;
    const fromWaitingRoom = message.msg_to_type === MemType.waiting;
    const sender = { memid: message.sender, username: message.sender_name };
    const isPrivate = fromWaitingRoom || Boolean(message.receiver);
    const isHidden = isPrivate && this.#isVisibleToOthers;
    return {
      sender: (!isHidden && message.sender_name) || '成员',
      receiver: fromWaitingRoom ? '主持人' : message.receiver_name || '所有人',
      text: isHidden ? '私密消息' : (message.content?.msg ?? ''),
      fromWaitingRoom,
      privateSender: isPrivate ? sender : undefined,
    };
  });

  /** The running group that the user belongs to and hasn't joined. */
  readonly groupStart = computed(() => {
    const { isMainMeeting, isNeedShowJoinGroupDiscussion } = this.meeting.groups;
    return isMainMeeting.value && !this.#postponed.value ? isNeedShowJoinGroupDiscussion.value : undefined;
  });

  /** The groups that have invited the host. */
  readonly groupInvite = computed(() => {
    const groups = this.meeting.groups.groupInviteList.value;
    if (!this.meeting.selfMember.isHost || !groups.length) return undefined;
    return `邀请来自${groups.length === 1 ? groups[0]?.name : `${groups.length}个讨论组`}`;
  });

  /** The group that the user belongs to, while they are in another one. */
  readonly #otherGroup = computed(() => {
    const { isMainMeeting, isNeedShowJoinGroupDiscussion } = this.meeting.groups;
    const group = isNeedShowJoinGroupDiscussion.value;
    return isMainMeeting.value || group?.uuid === this.meeting.uuid ? undefined : group;
  });
  /** The group to which the user will be moved when the countdown ends. */
  readonly groupMove = computed(() =>
    this.moveToGroup.secondsLeft.value === undefined ? undefined : this.#otherGroup.value,
  );
  readonly broadcast = computed(() => this.meeting.groups.broadcast.value);

  constructor(
    private readonly meeting: Meeting,
    roomSeconds: ReadonlySignal<number>,
    abortSignal: AbortSignal,
  ) {
    this.#chatTimer = new Attempts(abortSignal);
    this.seenWaiting = seenMembers(meeting.waitingRoom.waitingMembers, abortSignal);
    this.#seenChat = seenValue(this.chat, abortSignal);
    this.moveToMain = new ScheduledRoomMove(
      roomSeconds,
      meeting.groups.isGroupOver,
      () => this.gotoMainMeeting(),
      abortSignal,
    );
    const target = computed(() => this.#otherGroup.value?.uuid);
    this.moveToGroup = new ScheduledRoomMove(roomSeconds, target, () => this.gotoGroup(), abortSignal);
    // a member who returns from a group has seen the broadcast there
    if (meeting.groups.isMainMeeting.peek()) this.hideBroadcast();
    const { events } = meeting;
    events.on('ReceiveChat', (message) => this.#receiveChat(message), abortSignal);
    events.on('MeetingGroupDiscussionStart', (group) => this.#startDiscussion(group), abortSignal);
  }

  /** Whether other members see the cards. Then these hide who is waiting, and private messages with their senders. */
  get #isVisibleToOthers() {
    return this.meeting.share.showsApplication.value;
  }

  /**
   * Returns the message that the user answers by pressing its card. If another one has just replaced it, a private answer
   * would otherwise go to everyone.
   */
  get pressedChat() {
    return this.#seenChat() ?? this.chat.value;
  }

  hideWaiting(waiting = this.meeting.waitingRoom.waitingMembers.value) {
    this.#hiddenWaiting.value = waiting;
  }

  hideHands() {
    this.#hiddenHands.value = this.meeting.members.handsUpMembers.value;
  }

  postponeGroup() {
    this.#postponed.value = true;
  }

  hideBroadcast() {
    this.meeting.groups.broadcast.value = undefined;
  }

  gotoMainMeeting() {
    this.moveToMain.stop();
    void this.meeting.groups.leaveGroup();
  }

  /** Joins a group, by default the one that the user belongs to. */
  gotoGroup(group = this.meeting.groups.isNeedShowJoinGroupDiscussion.value) {
    this.moveToGroup.stop();
    if (group) void this.meeting.groups.joinGroup(group);
  }

  #receiveChat(message: ChatDataModel) {
    const { selfMember, chat } = this.meeting;
    const isRelevant =
      message.msg_to_type === MemType.meeting ||
      (message.msg_to_type === MemType.waiting && selfMember.isHost);
    if (!isRelevant || chat.isOwn(message) || !userDefault.showChatPrompt.value) return;
    this.#chat.value = message;
    const hide = () => {
      this.#chat.value = undefined;
    };
    clock.after(CHAT_CARD_MS, hide, this.#chatTimer.next());
  }

  #startDiscussion(group: MeetGroupInfo | undefined) {
    this.#postponed.value = false;
    if (group && this.meeting.selfMember.isHost) this.gotoGroup(group);
  }
}
