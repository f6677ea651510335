import type { Settings } from '../../../api/records/meeting';
import { DeviceType } from '../../../api/records/member';
import type { Member } from '../../../meeting/Member';
import { mayWriteTo } from '../../../meeting/rules/chat';
import type { MemberAction } from './memberActions';

/** Where a member was pressed: in the meeting, at its door, among raised hands, in a group or in its audience. */
export type HandleMemberType = 'meet' | 'wait' | 'raise' | 'group' | 'liveGroup';

export interface HandleFacts {
  type: HandleMemberType;
  /** The person at this device. */
  me: Member;
  member: Member;
  /** The member has not gone since. */
  isHere: boolean;
  /** The main view is locked to the member. */
  isLocked: boolean;
  memberCount: number;
  isMainMeeting: boolean;
  /** The meeting is the person's own, whoever leads it now. */
  isCreator: boolean;
  settings: Settings;
}

type Item = MemberAction | false;

/** As few people need no spotlight. */
const FEW = 2;

/** Whether somebody leads the meeting and may decide over this member: presenters decide over attendees alone. */
const manages = (me: Member, member: Member) => me.isHost || (me.isCoHost && !member.isLeading);

const sound = ({ isMuted }: Member): Item => (isMuted ? 'unmute' : 'mute');
const picture = ({ isCameraOpen }: Member): Item => (isCameraOpen ? 'stopVideo' : 'startVideo');
const pin = ({ isTop }: Member): Item => (isTop ? 'unpin' : 'pin');

function spotlight({ me, member, memberCount }: HandleFacts): Item {
  if (!me.isLeading) return false;
  if (member.is_spotlight === 1) return 'unspotlight';
  return memberCount > FEW && member.isCameraOpen && 'spotlight';
}

/** Everybody may choose their own group where the host lets them. */
function group({ type, me, member, settings }: HandleFacts): Item[] {
  const mayMove = me.isHost || (member.isSelf && settings.is_allow_group_select === 1);
  if (type !== 'group' || member.isHost || !mayMove) return [];
  return ['moveToGroup', member.group_uuid !== '' && 'leaveGroup'];
}

function own(facts: HandleFacts): Item[][] {
  const { type, me, isCreator, isMainMeeting, settings } = facts;
  return [
    [type === 'meet' && !me.isHost && isCreator && isMainMeeting && 'takeBackHost'],
    [me.audio_status !== 0 && sound(me), picture(me), spotlight(facts)],
    [pin(me)],
    [
      (me.isHost || settings.is_allow_rename_self === 1) && 'rename',
      !me.isLeading && (me.isHandUp ? 'lowerHand' : 'raiseHand'),
    ],
  ];
}

const chat = ({ me, member, settings }: HandleFacts): Item =>
  mayWriteTo({ role: me.role, privilege: settings.chat_priviledge_type }, member) && 'chat';

function others(facts: HandleFacts): Item[][] {
  const { me, member, isLocked, isMainMeeting } = facts;
  const isManaged = manages(me, member);
  const hasApplication = member.mem_device_type === DeviceType.application;
  const isAppointed = me.isHost && hasApplication && isMainMeeting;
  return [
    [
      isLocked ? 'unlock' : 'lock',
      isManaged && sound(member),
      isManaged && picture(member),
      spotlight(facts),
    ],
    [pin(member), chat(facts)],
    [
      isAppointed && 'makeHost',
      isAppointed && (member.isCoHost ? 'revokeCoHost' : 'makeCoHost'),
      me.isHost && 'rename',
      me.isLeading && member.isHandUp && 'lowerHand',
      isManaged && hasApplication && 'moveToWaitingRoom',
    ],
    [isManaged && 'remove'],
  ];
}

const inside = (facts: HandleFacts) => [group(facts), ...(facts.member.isSelf ? own(facts) : others(facts))];

/** What only who leads the meeting is offered. */
const leading =
  (items: (facts: HandleFacts) => Item[][]) =>
  (facts: HandleFacts): Item[][] =>
    facts.me.isLeading ? items(facts) : [];

const ITEMS: Record<HandleMemberType, (facts: HandleFacts) => Item[][]> = {
  meet: inside,
  group: inside,
  wait: leading(() => [['admit'], ['sendAway']]),
  raise: leading((facts) => [[facts.member.isHandUp && 'lowerHand'], [chat(facts)]]),
  liveGroup: leading(({ member }) => [
    ['moveToGroup'],
    [member.isHandUp && 'lowerHand', 'moveToMeeting'],
    ['remove'],
  ]),
};

/** What one may do with a member now, in sections. */
export function memberItems(facts: HandleFacts): MemberAction[][] {
  const { type, me, member, isHere } = facts;
  if (!isHere) return [];
  return [[me.isHost && member.share_status === 1 && ('stopShare' as const)], ...ITEMS[type](facts)]
    .map((section) => section.filter((item): item is MemberAction => item !== false))
    .filter((section) => section.length);
}
