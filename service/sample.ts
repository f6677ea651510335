import { createHash } from 'node:crypto';
import { newMeeting } from './rooms';
import type { Meeting, User, World } from './World';

const names = [
  '张三',
  '李四',
  '王五',
  '赵敏',
  '陈晨',
  '刘洋',
  '杨柳',
  '黄河',
  '周舟',
  '吴桐',
  '徐来',
  '孙悦',
];
const password = createHash('md5').update('meeting_1').digest('hex');

const sampleUser = (username: string, index: number): User => ({
  id: 100_001 + index,
  utel: String(13_800_000_001 + index),
  username,
  meetingid: 60_000_001 + index,
  password,
  configuration: new Map(),
});

/** Two meetings in which everybody may do everything, at any time. */
function openMeetings(creator: User): Meeting[] {
  const given = { settings: { is_allow_join_before_host: 2 } };
  return [
    { confid: '10000001', again: { ...given, theme: '产品周会' } },
    { confid: '10000002', again: { ...given, theme: '预算评审', password: '123456' } },
  ].map(({ confid, again }) => newMeeting(creator, confid, { ...again, again }));
}

export function sampleWorld(): World {
  const users = names.map(sampleUser);
  const meetings = openMeetings(users[0]!);
  return {
    users: new Map(users.map((user) => [user.id, user])),
    codes: new Map(),
    signedOut: new Set(),
    meetings: new Map(meetings.map((meeting) => [meeting.uuid, meeting])),
    presence: new Map(),
    reservations: new Map(),
    past: [],
    signIns: new Map(),
    templates: [],
    hostMeetings: [],
  };
}
