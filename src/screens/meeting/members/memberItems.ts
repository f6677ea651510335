import type { Settings } from '../../../api/records/meeting';
import { DeviceType } from '../../../api/records/member';
import type { Member } from '../../../meeting/Member';
import { mayWriteTo } from '../../../meeting/rules/chat';
import type { MemberAction } from './memberActions';

/** Where the member was pressed: in the list of the meeting, the waiting room, the raised hands, a group or its viewers. */
export type HandleMemberType = 'meet' | 'wait' | 'raise' | 'group' | 'liveGroup';

export interface HandleFacts {
  type: HandleMemberType;
  /** The user. */
  me: Member;
  member: Member;
  /** Whether the member is still in the meeting or the waiting room. */
  isHere: boolean;
  /** Whether the main view is locked to the member. */
  isLocked: boolean;
  memberCount: number;
  isMainMeeting: boolean;
  /** Whether the user has created the meeting. */
  isCreator: boolean;
  settings: Settings;
}

type Item = MemberAction | false;

/** The spotlight is offered only in meetings with more members. */
const MAX_MEMBERS_WITHOUT_SPOTLIGHT = 2;

/** Whether the user may manage the member. A co-host may manage attendees only. */
const mayManage = (me: Member, member: Member) => me.isHost || (me.isCoHost && !member.isLeading);

const microphone = ({ isMuted }: Member): Item => (isMuted ? 'unmute' : 'mute');
const camera = ({ isCameraOpen }: Member): Item => (isCameraOpen ? 'stopVideo' : 'startVideo');
const pin = ({ isTop }: Member): Item => (isTop ? 'unpin' : 'pin');

function spotlight({ me, member, memberCount }: HandleFacts): Item {
  if (!me.isLeading) return false;
  if (member.is_spotlight === 1) return 'unspotlight';
  return memberCount > MAX_MEMBERS_WITHOUT_SPOTLIGHT && member.isCameraOpen && 'spotlight';
}

/** The host moves members between groups. If the host allows it, members may choose their own group. */
function group({ type, me, member, settings }: HandleFacts): Item[] {
  const mayMove = me.isHost || (member.isSelf && settings.is_allow_group_select === 1);
  if (type !== 'group' || member.isHost || !mayMove) return [];
  return ['moveToGroup', member.group_uuid !== '' && 'leaveGroup'];
}

function forSelf(facts: HandleFacts): Item[][] {
  const { type, me, isCreator, isMainMeeting, settings } = facts;
  return [
    [type === 'meet' && !me.isHost && isCreator && isMainMeeting && 'takeBackHost'],
    [me.audio_status !== 0 && microphone(me), camera(me), spotlight(facts)],
    [pin(me)],
    [
      (me.isHost || settings.is_allow_rename_self === 1) && 'rename',
      !me.isLeading && (me.isHandUp ? 'lowerHand' : 'raiseHand'),
    ],
  ];
}

const chat = ({ me, member, settings }: HandleFacts): Item =>
  mayWriteTo({ role: me.role, privilege: settings.chat_priviledge_type }, member) && 'chat';

function forOthers(facts: HandleFacts): Item[][] {
  const { me, member, isLocked, isMainMeeting } = facts;
  const isManaged = mayManage(me, member);
  const hasApplication = member.mem_device_type === DeviceType.application;
  const mayGetRole = me.isHost && hasApplication && isMainMeeting;
  return [
    [
      isLocked ? 'unlock' : 'lock',
      isManaged && microphone(member),
      isManaged && camera(member),
      spotlight(facts),
    ],
    [pin(member), chat(facts)],
    [
      mayGetRole && 'makeHost',
      mayGetRole && (member.isCoHost ? 'revokeCoHost' : 'makeCoHost'),
      me.isHost && 'rename',
      me.isLeading && member.isHandUp && 'lowerHand',
      isManaged && hasApplication && 'moveToWaitingRoom',
    ],
    [isManaged && 'remove'],
  ];
}

const inMeeting = (facts: HandleFacts) => [
  group(facts),
  ...(facts.member.isSelf ? forSelf(facts) : forOthers(facts)),
];

/** Offers items only to a host or co-host. */
const onlyForLeaders =
  (items: (facts: HandleFacts) => Item[][]) =>
  (facts: HandleFacts): Item[][] =>
    facts.me.isLeading ? items(facts) : [];

const ITEMS_BY_TYPE: Record<HandleMemberType, (facts: HandleFacts) => Item[][]> = {
  meet: inMeeting,
  group: inMeeting,
  wait: onlyForLeaders(() => [['admit'], ['sendAway']]),
  raise: onlyForLeaders((facts) => [[facts.member.isHandUp && 'lowerHand'], [chat(facts)]]),
  liveGroup: onlyForLeaders(({ member }) => [
    ['moveToGroup'],
    [member.isHandUp && 'lowerHand', 'moveToMeeting'],
    ['remove'],
  ]),
};

/** Returns the actions that the user may apply to a member, in sections. */
export function memberItems(facts: HandleFacts): MemberAction[][] {
  const { type, me, member, isHere } = facts;
  if (!isHere) return [];
  return [[me.isHost && member.share_status === 1 && ('stopShare' as const)], ...ITEMS_BY_TYPE[type](facts)]
    .map((section) => section.filter((item): item is MemberAction => item !== false))
    .filter((section) => section.length);
}
