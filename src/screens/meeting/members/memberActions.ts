/*
 * Defines what each action for a member is called, how it looks and what it does. The sheet looks
 * up an action by its name and calls `run` with a `Target`. Most actions pass straight on to the
 * meeting's operations, and some ask a question or open another page first. Where the user may act
 * on themselves, the action chooses between their own device or name and a request about another
 * member.
 */
import {
  ArrowRightLeft,
  Crown,
  DoorOpen,
  Focus,
  Hand,
  LogIn,
  LogOut,
  MessageSquareMore,
  Mic,
  MicOff,
  Pencil,
  Pin,
  PinOff,
  Presentation,
  ScanFace,
  ScreenShareOff,
  UserMinus,
  Video,
  VideoOff,
} from 'lucide';
import { navigation, type Page } from '../../../core/navigation';
import type { Outcome } from '../../../media/OwnMedia';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
import { showBusyIfSlow, whileBusy } from '../../../ui/overlays/busy';
import { showRadioAlert } from '../../../ui/overlays/radioAlert';
import { askForText } from '../../../ui/overlays/textAlert';
import type { IconNode } from '../../../ui/small/Icon';
import { raiseHand } from './raiseHand';

/** The member for an action, and the page on which the member was pressed. */
export interface Target {
  meeting: Meeting;
  member: Member;
  /**
   * `remove` closes this page. It can be the list of members or a page opened over it, such as the
   * search.
   */
  opener: Pick<Page, 'close'>;
}

export interface Action {
  title: string;
  icon: IconNode;
  isRed?: boolean;
  /** Whether the sheet stays open until the action has succeeded. */
  isAwaited?: boolean;
  /**
   * The sheet awaits the result and checks it with `isRejected`, so an awaited action has to
   * return its outcome to keep the sheet open on failure.
   */
  run: (target: Target) => unknown;
}

/**
 * Shows the error itself and returns nothing, so the caller can't tell that the change failed.
 * That suits actions whose sheet is already closed.
 */
async function showIfFailed(meeting: Meeting, change: Promise<Outcome>) {
  // Not awaited: it watches the same promise as the next line, and the error shouldn't have to
  // wait for the display.
  void showBusyIfSlow(change);
  const outcome = await change;
  if (!outcome.ok) meeting.tell(outcome.error, 'fail');
}

/** Switches the user's own microphone, or requests the change from another member. */
const setMicrophone =
  (on: boolean) =>
  ({ meeting, member }: Target) =>
    member.isSelf
      ? showIfFailed(meeting, meeting.own.controlMyMic(on))
      : meeting.operations.setupMemberAudioStatus(!on, member);
/**
 * The two calls take opposite flags. `setCamera(true)` calls `controlMyVideo(true)` for the user,
 * but `setupMemberVideoStatus(false, member)` for someone else. `setMicrophone` does the same.
 */
const setCamera =
  (on: boolean) =>
  ({ meeting, member }: Target) =>
    member.isSelf
      ? showIfFailed(meeting, meeting.own.controlMyVideo(on))
      : meeting.operations.setupMemberVideoStatus(!on, member);

async function rename({ meeting: { operations, signal }, member }: Target) {
  const question = {
    title: '改名',
    content: `修改${member.username}\n在本场会议中的名称`,
    hintText: '新的名称',
    maxL: 20,
    confirm: '确认',
  };
  // Given to the dialog as a callback, which supplies the entered name. The user's own name and
  // that of another member are changed by different operations.
  const change = (name: string) =>
    member.isSelf ? operations.changeMyName(name) : operations.changeMemberName(name, member);
  await askForText(question, change, signal);
}

/** Removes a member and closes the page that shows them. */
async function remove({ meeting, member, opener }: Target) {
  const mayRejoin = await showRadioAlert(`从会议中移除 ${member.username}`, meeting.signal);
  // `false` is a valid answer, namely that the member may not rejoin, so only `undefined` ends the
  // action here. The page then stays open and nothing is sent.
  if (mayRejoin === undefined) return;
  opener.close();
  await meeting.operations.removeMember(member, mayRejoin);
}

/**
 * Takes the member out of their group without naming a new one. The outcome is returned after the
 * error was shown, because this action is awaited and the sheet closes only on success.
 */
async function leaveGroup({ meeting, member }: Target) {
  const { memid, group_uuid } = member;
  const outcome = await whileBusy(meeting.groups.moveMeetingGroupMembers([memid], { from: group_uuid }));
  if (!outcome.ok) meeting.tell(outcome.error.msg, 'fail');
  return outcome;
}

/**
 * Like `pin` and `lock`, takes the new state first and returns the `run` function, so that one
 * definition serves both actions of a pair.
 */
const spotlight =
  (isOn: boolean) =>
  ({ meeting, member }: Target) =>
    meeting.operations.setupSpotlightedVideo(isOn, member);
const pin =
  (isTop: boolean) =>
  ({ meeting, member }: Target) =>
    meeting.members.setTop(isTop, member.memid);
/**
 * Goes to `meeting.members` like `pin`, whereas the spotlight is set through `meeting.operations`.
 */
const lock =
  (isLocked: boolean) =>
  ({ meeting, member }: Target) =>
    meeting.members.localLockMeetingVideo(isLocked, member.memid);
/**
 * Serves both `admit` and `moveToMeeting`, which differ only in their titles.
 */
const admit = ({ meeting, member }: Target) => meeting.operations.agreeWaitingRoom(member);

/** All actions for a member. `memberItems` decides which are offered. */
export const memberActions = {
  stopShare: {
    title: '停止共享',
    icon: ScreenShareOff,
    run: ({ meeting, member }) => meeting.operations.closeMemberShare(member),
  },
  moveToGroup: {
    title: '移动到',
    icon: ArrowRightLeft,
    // Only opens the page for choosing a group. The move itself isn't made here.
    run: ({ member }) => navigation.open('/MoveGroupMember', { member }),
  },
  leaveGroup: {
    title: '移动到未分配',
    icon: ArrowRightLeft,
    isAwaited: true,
    run: leaveGroup,
  },
  takeBackHost: { title: '收回主持人', icon: Crown, run: ({ meeting }) => meeting.operations.takeBackHost() },
  unmute: { title: '取消静音', icon: Mic, run: setMicrophone(true) },
  mute: { title: '静音', icon: MicOff, run: setMicrophone(false) },
  startVideo: { title: '开启视频', icon: Video, run: setCamera(true) },
  stopVideo: { title: '停止视频', icon: VideoOff, run: setCamera(false) },
  spotlight: { title: '设为焦点视频', icon: Focus, run: spotlight(true) },
  unspotlight: { title: '取消焦点视频', icon: ScanFace, run: spotlight(false) },
  lock: { title: '锁定视频', icon: Video, run: lock(true) },
  unlock: { title: '解除锁定', icon: VideoOff, run: lock(false) },
  pin: { title: '置顶', icon: Pin, run: pin(true) },
  unpin: { title: '取消置顶', icon: PinOff, run: pin(false) },
  chat: {
    title: '聊天',
    icon: MessageSquareMore,
    run: ({ member }) => navigation.open('/MeetingChat', { sendToModel: member }),
  },
  makeHost: {
    title: '设为主持人',
    icon: Crown,
    run: ({ meeting, member }) => meeting.operations.makeHost(member),
  },
  makeCoHost: {
    title: '设为主讲人',
    icon: Presentation,
    run: ({ meeting, member }) => meeting.operations.makeCoHost(member),
  },
  revokeCoHost: {
    title: '取消主讲人',
    icon: Presentation,
    run: ({ meeting, member }) => meeting.operations.revokeCoHost(member),
  },
  rename: { title: '改名', icon: Pencil, run: rename },
  raiseHand: { title: '举手', icon: Hand, run: ({ meeting }) => raiseHand(meeting) },
  lowerHand: {
    title: '手放下',
    icon: Hand,
    // Lowering one's own hand is the reverse of raising it, while the hand of another member needs
    // its own operation.
    run: ({ meeting: { operations }, member }) =>
      member.isSelf ? operations.memberHandleUp(false) : operations.memberHandleDown(member),
  },
  moveToWaitingRoom: {
    title: '移至等待室',
    icon: DoorOpen,
    run: ({ meeting, member }) => meeting.operations.moveToWaitingRoom(member),
  },
  remove: { title: '移除', icon: UserMinus, isRed: true, run: remove },
  admit: { title: '准入', icon: LogIn, run: admit },
  /** Removes a member from the waiting room. They may rejoin. */
  sendAway: {
    title: '移除',
    icon: LogOut,
    isRed: true,
    // Unlike `remove`, this asks no question and leaves the opener open. `true` is the answer that
    // `remove` gets from its dialog.
    run: ({ meeting, member }) => meeting.operations.removeMember(member, true),
  },
  moveToMeeting: { title: '移至互动室', icon: LogIn, run: admit },
} satisfies Record<string, Action>;

/**
 * `satisfies` checks each entry against `Action` but keeps the exact keys, so this is a union of
 * the names above. A new entry becomes a valid name without further changes.
 */
export type MemberAction = keyof typeof memberActions;
