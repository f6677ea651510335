import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { MeetGroupInfo } from '../../../../api/records/meeting';
import { type ChatDataModel, MemType } from '../../../../api/records/member';
import { Attempts } from '../../../../core/abortSignals';
import { clock } from '../../../../core/clock';
import { userDefault } from '../../../../core/UserDefault';
import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { seenMembers } from '../../members/seenMembers';
import { ScheduledRoomMove } from '../ScheduledRoomMove';

const CHAT_SHOWN_FOR = 5000;

/** What calls for an answer or a look, each on a card that shows itself and goes when it is out of date. */
export class NoticeCards {
  /** Who or what a card told of when the person closed it: news shows it again. */
  readonly #hiddenWaiting = signal<unknown>();
  readonly #hiddenHands = signal<unknown>();
  readonly #postponed = signal(false);
  readonly #chat = signal<ChatDataModel>();
  readonly #chatTimer: Attempts;
  /** The members whom 准入 on the card admits. */
  readonly seenWaiting: () => readonly Member[];
  readonly toMain: ScheduledRoomMove;
  readonly toGroup: ScheduledRoomMove;

  readonly isLeading = computed(() => this.meeting.selfMember.isLeading);

  readonly waiting = computed(() => {
    const { waitingMembers } = this.meeting.waitingRoom;
    const [first] = waitingMembers.value;
    if (!first || !this.isLeading.value || this.#hiddenWaiting.value === waitingMembers.value)
      return undefined;
    return { name: first.username, text: `等${waitingMembers.value.length}人已进入等待室` };
  });

  /** The raised hands, or for an attendee the own one. */
  readonly hands = computed(() => {
    const { members, selfMember } = this.meeting;
    const up = members.handsUpMembers.value;
    const concerns = this.isLeading.value ? up.length > 0 : selfMember.isHandUp;
    return concerns && this.#hiddenHands.value !== up ? up.length : undefined;
  });

  readonly chat = computed(() => {
    const message = this.#chat.value;
    if (!message) return undefined;
    const fromWaitingRoom = message.msg_to_type === MemType.waiting;
    const sender = { memid: message.sender, username: message.sender_name };
    return {
      sender: message.sender_name || '成员',
      receiver: fromWaitingRoom ? '主持人' : message.receiver_name || '所有人',
      text: message.content?.msg ?? '',
      fromWaitingRoom,
      privateSender: fromWaitingRoom || message.receiver ? sender : undefined,
    };
  });

  /** The group in whose discussion the person is expected. */
  readonly groupStart = computed(() => {
    const { isMainMeeting, isNeedShowJoinGroupDiscussion } = this.meeting.groups;
    return isMainMeeting.value && !this.#postponed.value ? isNeedShowJoinGroupDiscussion.value : undefined;
  });

  /** Who asks the host to come. */
  readonly groupInvite = computed(() => {
    const groups = this.meeting.groups.groupInviteList.value;
    if (!this.meeting.selfMember.isHost || !groups.length) return undefined;
    return `邀请来自${groups.length === 1 ? groups[0]?.name : `${groups.length}个讨论组`}`;
  });

  /** The own group, while the person sits in another one. */
  readonly #otherGroup = computed(() => {
    const { isMainMeeting, isNeedShowJoinGroupDiscussion } = this.meeting.groups;
    const group = isNeedShowJoinGroupDiscussion.value;
    return isMainMeeting.value || group?.uuid === this.meeting.uuid ? undefined : group;
  });
  /** The group to which the host has moved the person. */
  readonly groupMove = computed(() =>
    this.toGroup.secondsLeft.value === undefined ? undefined : this.#otherGroup.value,
  );
  readonly broadcast = computed(() => this.meeting.groups.broadcast.value);

  constructor(
    private readonly meeting: Meeting,
    second: ReadonlySignal<number>,
    abortSignal: AbortSignal,
  ) {
    this.#chatTimer = new Attempts(abortSignal);
    this.seenWaiting = seenMembers(meeting.waitingRoom.waitingMembers, abortSignal);
    this.toMain = new ScheduledRoomMove(
      second,
      meeting.groups.isGroupOver,
      () => this.gotoMainMeeting(),
      abortSignal,
    );
    const target = computed(() => this.#otherGroup.value?.uuid);
    this.toGroup = new ScheduledRoomMove(second, target, () => this.gotoGroup(), abortSignal);
    const { events } = meeting;
    events.on('ReceiveChat', (message) => this.#receiveChat(message), abortSignal);
    events.on('MeetingGroupDiscussionStart', (group) => this.#startDiscussion(group), abortSignal);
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
    this.toMain.stop();
    void this.meeting.groups.leaveGroup();
  }

  /** Enters the group to which the person belongs, or that one. */
  gotoGroup(group = this.meeting.groups.isNeedShowJoinGroupDiscussion.value) {
    this.toGroup.stop();
    if (group) void this.meeting.groups.joinGroup(group);
  }

  #receiveChat(message: ChatDataModel) {
    const { selfMember } = this.meeting;
    const concerns =
      message.msg_to_type === MemType.meeting ||
      (message.msg_to_type === MemType.waiting && selfMember.isHost);
    if (!concerns || message.sender === selfMember.memid || !userDefault.showChatPrompt.value) return;
    this.#chat.value = message;
    const hide = () => {
      this.#chat.value = undefined;
    };
    clock.after(CHAT_SHOWN_FOR, hide, this.#chatTimer.next());
  }

  #startDiscussion(group: MeetGroupInfo | undefined) {
    this.#postponed.value = false;
    if (group && this.meeting.selfMember.isHost) this.gotoGroup(group);
  }
}
