import { expect, test } from 'vitest';
import { GroupState, RecordingState } from '../../../api/records/meeting';
import { Role } from '../../../api/records/member';
import { type MoreFacts, moreTiles } from './moreTiles';
import { waysToLeave } from './waysToLeave';

const attendee: MoreFacts = {
  isLive: false,
  role: Role.attendee,
  isMainMeeting: true,
  groupState: 0,
  hasGroup: false,
  recording: 0,
  isCountDown: false,
  isPhone: true,
};
const host = { ...attendee, role: Role.host };
const coHost = { ...attendee, role: Role.coHost };
const running = { groupState: GroupState.running, hasGroup: true };

test.each<[string, MoreFacts, string]>([
  ['an attendee', attendee, '消息 倒计时 会议设置'],
  ['an attendee on a pad', { ...attendee, isPhone: false }, '消息 会议布局 倒计时 会议设置'],
  ['a host', host, '邀请 消息 创建分组 录制 倒计时 会议设置'],
  ['a co-host', coHost, '邀请 消息 录制 倒计时 会议设置'],
  [
    'a host with groups that are not started',
    { ...host, groupState: GroupState.created },
    '邀请 消息 分组 重新分组 录制 倒计时 会议设置',
  ],
  ['a member of a group', { ...attendee, ...running }, '消息 分组讨论中 加入分组讨论 倒计时 会议设置'],
  ['a host while groups run', { ...host, ...running }, '邀请 消息 分组讨论中 录制 倒计时 会议设置'],
  ['a host in a group', { ...host, ...running, isMainMeeting: false }, '消息 分组讨论中 倒计时'],
  ['a member in a group', { ...attendee, ...running, isMainMeeting: false }, '消息 分组讨论中 倒计时'],
  [
    'during a recording',
    { ...coHost, recording: RecordingState.on },
    '邀请 消息 暂停录制 停止录制 倒计时 会议设置',
  ],
  [
    'while the recording is paused',
    { ...coHost, recording: RecordingState.paused },
    '邀请 消息 继续录制 停止录制 倒计时 会议设置',
  ],
  ['an unknown recording state', { ...coHost, recording: 3 as RecordingState }, '邀请 消息 倒计时 会议设置'],
  ['during a count-down', { ...attendee, isCountDown: true }, '消息 正在倒计时 会议设置'],
  ['a webinar', { ...host, isLive: true }, '会议设置'],
])('offers actions in 更多: %s', (_, facts, titles) => {
  expect(
    moreTiles(facts)
      .map(({ title }) => title)
      .join(' '),
  ).toBe(titles);
});

test.each([
  [{ isHost: false, isMainMeeting: true, mayReturn: true }, ['leaveMeeting']],
  [{ isHost: true, isMainMeeting: true, mayReturn: false }, ['leaveMeeting', 'endingMeeting']],
  [{ isHost: true, isMainMeeting: false, mayReturn: false }, ['leaveMeeting', 'stopBo', 'leaveBO']],
  [{ isHost: false, isMainMeeting: false, mayReturn: true }, ['leaveMeeting', 'leaveBO']],
  [{ isHost: false, isMainMeeting: false, mayReturn: false }, ['leaveMeeting']],
])('offers ways to leave: %j', (facts, actions) => {
  expect(waysToLeave(facts).map(({ action }) => action)).toEqual(actions);
});
