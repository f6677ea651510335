import { ConferenceType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { sampleContact } from './contacts';
import { signInTo } from './rollCalls';
import { newMeeting, newMember, nowInSeconds } from './rooms';
import type { Meeting, Member, RollCall, User } from './Store';

const minute = 60;
const hour = 60 * minute;

const themes = [
  '产品需求评审',
  '版本发布复盘',
  '设计走查',
  '客户回访',
  '技术分享',
  '面试评估',
  '项目周会',
  '预算讨论',
];

/** Returns the times at which each user was in a past meeting. Some left and joined again. */
function attendanceOf(
  { start_time, end_time, creator }: Meeting,
  users: User[],
  meetingIndex: number,
): Member[] {
  return users.flatMap((user, index) => {
    const isCreator = String(user.id) === creator;
    if (index && !isCreator && (index + meetingIndex) % 3 === 0) return [];
    const role = isCreator ? Role.host : index === 2 ? Role.coHost : Role.attendee;
    const attendanceRecord = (join_time: number, left_time: number) =>
      newMember(user, user.username, { role, join_time, left_time });
    const [joined, left] = [start_time + index * 23, end_time - ((index * 41) % 300)];
    const middle = Math.floor((joined + left) / 2);
    return (index + meetingIndex) % 5 === 1
      ? [attendanceRecord(joined, middle), attendanceRecord(middle + 95, left)]
      : [attendanceRecord(joined, left)];
  });
}

/** Creates past meetings, one every `gap` seconds, the newest first. Every third was recorded. */
export const pastMeetings = (users: User[], count: number, gap: number): Meeting[] =>
  Array.from({ length: count }, (_, meetingIndex) => {
    const creator = users[meetingIndex % 4]!;
    const start_time = nowInSeconds() - Math.floor(meetingIndex * gap) - 3 * hour;
    const round = Math.floor(meetingIndex / themes.length);
    const meeting = newMeeting(creator, String(31_000_017 + meetingIndex * 7919), {
      theme: `${themes[meetingIndex % themes.length]}${round ? `（${round}）` : ''}`,
      conf_type: meetingIndex % 9 === 4 ? ConferenceType.audio : ConferenceType.video,
      start_time,
      create_time: start_time,
      end_time: start_time + (25 + ((meetingIndex * 13) % 70)) * minute + meetingIndex,
      recorded: meetingIndex % 3 === 0,
    });
    return { ...meeting, attendance: attendanceOf(meeting, users, meetingIndex) };
  });

/** Unusual records for tests: two users of one name, a name like a formula, and missing or impossible times. */
function unusualAttendance({ start_time, end_time }: Meeting): Member[] {
  const attendanceRecord = (id: number, name: string, join_time: number, left_time: number) =>
    newMember({ id, utel: '' }, name, { join_time, left_time });
  return [
    attendanceRecord(900_001, '王芳', start_time + 60, end_time),
    attendanceRecord(900_002, '王芳', start_time + 90, end_time - 600),
    attendanceRecord(900_003, '=1+1', start_time + 120, end_time),
    attendanceRecord(900_004, '没有离会时间', start_time + 150, 0),
    attendanceRecord(900_005, '离会早于入会', start_time + 180, start_time),
  ];
}

const viewersOf = ({ start_time, end_time }: Meeting): Member[] =>
  Array.from({ length: 30 }, (_, index) => {
    const { name, phones } = sampleContact(index);
    return newMember({ id: 910_000 + index, utel: phones[0] ?? '' }, name, {
      mem_type: MemType.viewer,
      join_time: start_time + index * 11,
      left_time: end_time,
    });
  });

/** Creates a roll call in which every member of the meeting has signed in. */
function rollCallIn(meeting: Meeting): RollCall {
  const { signinid: id, creator: userid, confid, start_time, attendance } = meeting;
  const rollCall: RollCall = {
    id,
    userid,
    confid,
    ctype: 2,
    timing: 600,
    extends: ['姓名', '联系方式', '单位'].map((text) => ({ text, value: '' })),
    created: start_time * 1000,
    ended: true,
    answers: { normal_user: [], live_user: [] },
  };
  [...new Map(attendance.map((attended) => [attended.userid, attended])).values()].forEach(
    (person, index) => {
      const who = person.mem_type === MemType.viewer ? 'live_user' : 'normal_user';
      signInTo(rollCall, who, person, (start_time + 120 + index * 7) * 1000);
    },
  );
  return rollCall;
}

const meetingMinutes = {
  content:
    '<h3>结论</h3><ul><li>下周三发布 2.0 版本</li><li>客户反馈由市场部汇总</li></ul><p>各部门请在周五前确认排期。</p>',
  publisher: '张三',
  number: 'CX-2026-012',
};

/**
 * Creates 45 past meetings, which fill two pages of the history. The newest has minutes, a roll call and unusual
 * members. The ninth was a webinar with viewers.
 */
export function samplePast(users: User[]) {
  const past = pastMeetings(users, 45, 15 * hour);
  const [newest, webinar] = [past[0]!, past[8]!];
  Object.assign(newest, { signinid: 'sample-sign-in', summary: JSON.stringify(meetingMinutes) });
  newest.attendance.push(...unusualAttendance(newest));
  Object.assign(webinar, {
    signinid: 'sample-webinar',
    theme: '新品发布会',
    conf_type: ConferenceType.webinar,
  });
  webinar.attendance.push(...viewersOf(webinar));
  return { past, rollCalls: [newest, webinar].map(rollCallIn) };
}
