import { expect, test } from 'vitest';
import { MeetChatSetType } from '../../../api/records/meeting';
import { DeviceType, type MemberDataModel, Role } from '../../../api/records/member';
import { Page } from '../../../core/navigation';
import { Member } from '../../../meeting/Member';
import { aMeeting } from '../../../meeting/testing';
import { bottomBar } from './bottomBar';
import { MeetingMemberViewModel } from './MeetingMemberViewModel';
import { memberActions } from './memberActions';
import { type HandleFacts, memberItems } from './memberItems';

const { host, coHost, attendee } = Role;
const { allMember, hostOrSpeaker } = MeetChatSetType;

interface Case extends Partial<Omit<HandleFacts, 'me' | 'member' | 'settings'>> {
  me?: MemberDataModel;
  /** Missing if the user presses their own row. */
  member?: MemberDataModel;
  isTop?: boolean;
  chat?: MeetChatSetType;
  rename?: number;
  mayChooseGroup?: number;
}

/** Returns the titles of the offered actions. By default, the user is host of a meeting with ten members. */
function titlesFor({ me, member, isTop = false, chat = 1, rename, mayChooseGroup, ...facts }: Case): string {
  const self = new Member({ memid: 'me', role: host, audio_status: 2, ...me }, true);
  const other = member && new Member({ memid: 'other', role: attendee, audio_status: 2, ...member });
  (other ?? self).update({ isTop });
  const sections = memberItems({
    type: 'meet',
    me: self,
    member: other ?? self,
    isHere: true,
    isLocked: false,
    memberCount: 10,
    isMainMeeting: true,
    isCreator: false,
    settings: {
      chat_priviledge_type: chat,
      is_allow_rename_self: rename,
      is_allow_group_select: mayChooseGroup,
    },
    ...facts,
  });
  return sections
    .map((section) => section.map((action) => memberActions[action].title).join(' '))
    .join(' / ');
}

const asCoHost = { role: coHost };
const asAttendee = { role: attendee };

test.each<[string, Case, string]>([
  [
    'a host for an attendee',
    { member: {} },
    '锁定视频 取消静音 开启视频 / 置顶 聊天 / 设为主持人 设为主讲人 改名 移至等待室 / 移除',
  ],
  [
    'a host for a pinned, locked co-host with microphone, camera and share',
    {
      member: { role: coHost, audio_status: 1, video_status: 1, share_status: 1 },
      isTop: true,
      isLocked: true,
    },
    '停止共享 / 解除锁定 静音 停止视频 设为焦点视频 / 取消置顶 聊天 / 设为主持人 取消主讲人 改名 移至等待室 / 移除',
  ],
  [
    'a host for a room system',
    { member: { mem_device_type: DeviceType.sip } },
    '锁定视频 取消静音 开启视频 / 置顶 / 改名 / 移除',
  ],
  [
    'a host in a group for an attendee',
    { member: {}, isMainMeeting: false },
    '锁定视频 取消静音 开启视频 / 置顶 聊天 / 改名 移至等待室 / 移除',
  ],
  [
    'a co-host for an attendee with a raised hand',
    { me: asCoHost, member: { is_handsup: 1 } },
    '锁定视频 取消静音 开启视频 / 置顶 聊天 / 手放下 移至等待室 / 移除',
  ],
  [
    'a co-host for a phone to which the service gives no role',
    { me: asCoHost, member: { role: 0, mem_device_type: DeviceType.phone } },
    '锁定视频 取消静音 开启视频 / 置顶 / 移除',
  ],
  ['a co-host for another co-host', { me: asCoHost, member: { role: coHost } }, '锁定视频 / 置顶 聊天'],
  [
    'a co-host for a spotlighted host without a camera',
    { me: asCoHost, member: { role: host, is_spotlight: 1 } },
    '锁定视频 取消焦点视频 / 置顶 聊天',
  ],
  [
    'a co-host in a meeting of two',
    { me: asCoHost, member: { role: host, video_status: 1 }, memberCount: 2 },
    '锁定视频 / 置顶 聊天',
  ],
  ['an attendee for another attendee', { me: asAttendee, member: { is_handsup: 1 } }, '锁定视频 / 置顶 聊天'],
  [
    'an attendee who may only write to everyone',
    { me: asAttendee, member: { role: host }, chat: allMember },
    '锁定视频 / 置顶',
  ],
  [
    'an attendee who may write to the host, for the host',
    { me: asAttendee, member: { role: host }, chat: hostOrSpeaker },
    '锁定视频 / 置顶 聊天',
  ],
  [
    'an attendee who may write to the host, for another attendee',
    { me: asAttendee, member: {}, chat: hostOrSpeaker },
    '锁定视频 / 置顶',
  ],

  ['a host for themselves', {}, '取消静音 开启视频 / 置顶 / 改名'],
  [
    'a co-host with microphone and camera for themselves',
    { me: { role: coHost, audio_status: 1, video_status: 1 }, rename: 1 },
    '静音 停止视频 设为焦点视频 / 置顶 / 改名',
  ],
  [
    'an attendee for themselves',
    { me: { ...asAttendee, video_status: 1 } },
    '取消静音 停止视频 / 置顶 / 举手',
  ],
  [
    'an attendee without audio and with a raised hand for themselves',
    { me: { role: attendee, audio_status: 0, is_handsup: 1 }, rename: 1 },
    '开启视频 / 置顶 / 改名 手放下',
  ],
  [
    'the creator of the meeting who is not host any more',
    { me: asCoHost, isCreator: true },
    '收回主持人 / 取消静音 开启视频 / 置顶',
  ],
  [
    'the creator in a group',
    { me: asCoHost, isCreator: true, isMainMeeting: false },
    '取消静音 开启视频 / 置顶',
  ],

  [
    'a host in the list of groups',
    { type: 'group', member: { group_uuid: 'G', role: coHost } },
    '移动到 移动到未分配 / 锁定视频 取消静音 开启视频 / 置顶 聊天 / 设为主持人 取消主讲人 改名 移至等待室 / 移除',
  ],
  [
    'the creator in the list of groups who may choose their group',
    { type: 'group', me: asAttendee, mayChooseGroup: 1, isCreator: true },
    '移动到 / 取消静音 开启视频 / 置顶 / 举手',
  ],
  [
    'an attendee in the list of groups who may not choose',
    { type: 'group', me: asAttendee },
    '取消静音 开启视频 / 置顶 / 举手',
  ],
  [
    'an attendee in the list of groups for another attendee',
    { type: 'group', me: asAttendee, mayChooseGroup: 1, member: {} },
    '锁定视频 / 置顶 聊天',
  ],
  [
    'a host in the list of groups for themselves',
    { type: 'group', mayChooseGroup: 1 },
    '取消静音 开启视频 / 置顶 / 改名',
  ],

  ['a co-host for a waiting member', { type: 'wait', me: asCoHost, member: {} }, '准入 / 移除'],
  [
    'a co-host for a raised hand',
    { type: 'raise', me: asCoHost, member: { is_handsup: 1 } },
    '手放下 / 聊天',
  ],
  [
    'a host for a viewer of a webinar',
    { type: 'liveGroup', member: { is_handsup: 1 } },
    '移动到 / 手放下 移至互动室 / 移除',
  ],
  ['a former co-host for a waiting member', { type: 'wait', me: asAttendee, member: {} }, ''],
  ['a former co-host for a raised hand', { type: 'raise', me: asAttendee, member: { is_handsup: 1 } }, ''],
  ['a host for a member who has left', { member: {}, isHere: false }, ''],
])('offers actions to %s', (_, facts, titles) => {
  expect(titlesFor(facts)).toBe(titles);
});

const hostFacts = { isHost: true, isLeading: true };
const coHostFacts = { isHost: false, isLeading: true };
const attendeeFacts = { isHost: false, isLeading: false };
const inGroupWithoutHost = { isMainMeeting: false, isHostHere: false };

test.each([
  ['the host', hostFacts, 'mute'],
  ['the host, in the list of raised hands', { ...hostFacts, showsHands: true }, 'hands'],
  ['a co-host', coHostFacts, 'mute'],
  ['a co-host in a group with the host', { ...coHostFacts, isMainMeeting: false }, 'mute'],
  ['a co-host in a group without the host', { ...coHostFacts, ...inGroupWithoutHost }, 'inviteHost'],
  [
    'a co-host in a group without the host, in the list of raised hands',
    { ...coHostFacts, ...inGroupWithoutHost, showsHands: true },
    'hands',
  ],
  ['an attendee', attendeeFacts, undefined],
  ['an attendee before the host has joined', { ...attendeeFacts, isHostHere: false }, undefined],
  ['an attendee in a group without the host', { ...attendeeFacts, ...inGroupWithoutHost }, 'inviteHost'],
])('offers actions for all members to %s', (_, facts, bar) => {
  expect(bottomBar({ isMainMeeting: true, isHostHere: true, showsHands: false, ...facts })).toBe(bar);
});

test('shows all members again to a user who was not host for a while', () => {
  const meeting = aMeeting({ mem: { memid: 'self', role: host } });
  const page = new Page('/MeetingMember', { switchIndex: 1 as const });
  const { switchIndex } = new MeetingMemberViewModel(meeting, page);
  const tabs = [host, attendee, host].map((role) => {
    meeting.members.update([{ memid: 'self', role }]);
    return switchIndex.value;
  });
  expect(tabs).toEqual([1, 0, 0]);
});
