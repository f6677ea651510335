import { expect, test } from 'vitest';
import { MeetChatSetType } from '../../../api/records/meeting';
import { DeviceType, type MemberDataModel, Role } from '../../../api/records/member';
import { Member } from '../../../meeting/Member';
import { bottomBar } from './bottomBar';
import { memberActions } from './memberActions';
import { type HandleFacts, memberItems } from './memberItems';

const { host, coHost, attendee } = Role;
const { allMember, hostOrSpeaker } = MeetChatSetType;

interface Case extends Partial<Omit<HandleFacts, 'me' | 'member' | 'settings'>> {
  me?: MemberDataModel;
  /** Missing on the own row. */
  member?: MemberDataModel;
  isTop?: boolean;
  chat?: MeetChatSetType;
  rename?: number;
  choose?: number;
}

/** What is offered, by its words; by default to the host of ten, on the row of a muted attendee. */
function offered({ me, member, isTop = false, chat = 1, rename, choose, ...facts }: Case): string {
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
    settings: { chat_priviledge_type: chat, is_allow_rename_self: rename, is_allow_group_select: choose },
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
    'a host, of an attendee',
    { member: {} },
    '锁定视频 取消静音 开启视频 / 置顶 聊天 / 设为主持人 设为主讲人 改名 移至等待室 / 移除',
  ],
  [
    'a host, of a pinned, locked presenter who shares and is seen and heard',
    {
      member: { role: coHost, audio_status: 1, video_status: 1, share_status: 1 },
      isTop: true,
      isLocked: true,
    },
    '停止共享 / 解除锁定 静音 停止视频 设为焦点视频 / 取消置顶 聊天 / 设为主持人 取消主讲人 改名 移至等待室 / 移除',
  ],
  [
    'a host, of a room system',
    { member: { mem_device_type: DeviceType.sip } },
    '锁定视频 取消静音 开启视频 / 置顶 / 改名 / 移除',
  ],
  [
    'a host in a group',
    { member: {}, isMainMeeting: false },
    '锁定视频 取消静音 开启视频 / 置顶 聊天 / 改名 移至等待室 / 移除',
  ],
  [
    'a presenter, of an attendee with a raised hand',
    { me: asCoHost, member: { is_handsup: 1 } },
    '锁定视频 取消静音 开启视频 / 置顶 聊天 / 手放下 移至等待室 / 移除',
  ],
  ['a presenter, of another', { me: asCoHost, member: { role: coHost } }, '锁定视频 / 置顶 聊天'],
  [
    'a presenter, of a spotlighted host whom nobody sees',
    { me: asCoHost, member: { role: host, is_spotlight: 1 } },
    '锁定视频 取消焦点视频 / 置顶 聊天',
  ],
  [
    'one of two, of the other',
    { me: asCoHost, member: { role: host, video_status: 1 }, memberCount: 2 },
    '锁定视频 / 置顶 聊天',
  ],
  ['an attendee, of another', { me: asAttendee, member: { is_handsup: 1 } }, '锁定视频 / 置顶 聊天'],
  [
    'an attendee who may write to all at once',
    { me: asAttendee, member: { role: host }, chat: allMember },
    '锁定视频 / 置顶',
  ],
  [
    'an attendee who may write to the host, of the host',
    { me: asAttendee, member: { role: host }, chat: hostOrSpeaker },
    '锁定视频 / 置顶 聊天',
  ],
  [
    'an attendee who may write to the host, of another',
    { me: asAttendee, member: {}, chat: hostOrSpeaker },
    '锁定视频 / 置顶',
  ],

  ['the host themselves', {}, '取消静音 开启视频 / 置顶 / 改名'],
  [
    'a presenter themselves, seen and heard',
    { me: { role: coHost, audio_status: 1, video_status: 1 }, rename: 1 },
    '静音 停止视频 设为焦点视频 / 置顶 / 改名',
  ],
  ['an attendee themselves', { me: { ...asAttendee, video_status: 1 } }, '取消静音 停止视频 / 置顶 / 举手'],
  [
    'an attendee without sound and with a raised hand',
    { me: { role: attendee, audio_status: 0, is_handsup: 1 }, rename: 1 },
    '开启视频 / 置顶 / 改名 手放下',
  ],
  [
    'who created the meeting and leads it no more',
    { me: asCoHost, isCreator: true },
    '收回主持人 / 取消静音 开启视频 / 置顶',
  ],
  [
    'the same in a group',
    { me: asCoHost, isCreator: true, isMainMeeting: false },
    '取消静音 开启视频 / 置顶',
  ],

  [
    'among groups a host',
    { type: 'group', member: { group_uuid: 'G', role: coHost } },
    '移动到 移动到未分配 / 锁定视频 取消静音 开启视频 / 置顶 聊天 / 设为主持人 取消主讲人 改名 移至等待室 / 移除',
  ],
  [
    'among groups who may choose one, and made the meeting',
    { type: 'group', me: asAttendee, choose: 1, isCreator: true },
    '移动到 / 取消静音 开启视频 / 置顶 / 举手',
  ],
  ['among groups who may not', { type: 'group', me: asAttendee }, '取消静音 开启视频 / 置顶 / 举手'],
  [
    'among groups who may choose one, of another',
    { type: 'group', me: asAttendee, choose: 1, member: {} },
    '锁定视频 / 置顶 聊天',
  ],
  ['among groups the host themselves', { type: 'group', choose: 1 }, '取消静音 开启视频 / 置顶 / 改名'],

  ['at the door', { type: 'wait', me: asCoHost, member: {} }, '准入 / 移除'],
  ['of a raised hand', { type: 'raise', me: asCoHost, member: { is_handsup: 1 } }, '手放下 / 聊天'],
  ['of a viewer', { type: 'liveGroup', member: { is_handsup: 1 } }, '移动到 / 手放下 移至互动室 / 移除'],
  ['at the door, who leads no more', { type: 'wait', me: asAttendee, member: {} }, ''],
  ['of a raised hand, who leads no more', { type: 'raise', me: asAttendee, member: { is_handsup: 1 } }, ''],
  ['of somebody who has gone', { member: {}, isHere: false }, ''],
])('offered to %s', (_, facts, titles) => {
  expect(offered(facts)).toBe(titles);
});

const asHost = { isHost: true, isLeading: true };
const presents = { isHost: false, isLeading: true };
const attends = { isHost: false, isLeading: false };
const alone = { isMainMeeting: false, isHostHere: false };

test.each([
  ['the host', asHost, 'mute'],
  ['the host, of hands', { ...asHost, showsHands: true }, 'hands'],
  ['a presenter', presents, 'mute'],
  ['a presenter in a group with the host', { ...presents, isMainMeeting: false }, 'mute'],
  ['a presenter in a group without', { ...presents, ...alone }, 'inviteHost'],
  ['the same, of hands', { ...presents, ...alone, showsHands: true }, 'hands'],
  ['an attendee', attends, undefined],
  ['an attendee before the host has come', { ...attends, isHostHere: false }, undefined],
  ['an attendee in a group without the host', { ...attends, ...alone }, 'inviteHost'],
])('below the list for %s', (_, facts, bar) => {
  expect(bottomBar({ isMainMeeting: true, isHostHere: true, showsHands: false, ...facts })).toBe(bar);
});
