/*
 * Builds a store in memory and fills it with sample data. A table of people becomes the users, and
 * the other records take their owners' ids and names from these users, so they fit together.
 * `sampleStore` first collects what can be made from the users alone, puts it into the store, and
 * then hands that store to `reserve` to schedule meetings for each user. Start times are counted
 * from the current time, so the scheduled meetings lie ahead whenever the store is created.
 */
import { createHash } from 'node:crypto';
import type { CycleInfo } from '../src/api/records/reservation';
import { samplePast } from './past';
import { reserve } from './requests/reservations';
import { dateTime, newMeeting, nowInSeconds } from './rooms';
import type { HostMeeting, Meeting, Store, User } from './Store';

/**
 * Durations are in seconds, to be added to `nowInSeconds()`.
 */
const minute = 60;
const hour = 60 * minute;
const day = 24 * hour;

/**
 * Hashed once, because all sample users share the same password.
 */
const password = createHash('md5').update('meeting_1').digest('hex');

/** The sample users. Every second one has an avatar. */
const people = [
  ['张三', '产品部', '产品总监'],
  ['李四', '研发部', '研发经理'],
  ['王五', '研发部', '工程师'],
  ['赵敏', '设计部', '设计师'],
  ['陈晨', '市场部', '市场经理'],
  ['刘洋', '销售部', '客户经理'],
  ['杨柳', '人力资源部', '招聘主管'],
  ['黄河', '财务部', '会计'],
  ['周舟', '研发部', '测试工程师'],
  ['吴桐', '运维部', '运维工程师'],
  ['徐来', '法务部', '法务专员'],
  ['孙悦', '行政部', '行政助理'],
] as const;

/**
 * Everything but the names follows from the index, so reordering `people` gives them other ids.
 * Index 2 gets the id 100003, the gender '1', the avatar '3.svg' and the `mnumber` 'A1003'.
 */
const sampleUser = ([username, department, depposition]: (typeof people)[number], index: number): User => ({
  id: 100_001 + index,
  utel: String(13_800_000_001 + index),
  username,
  department,
  depposition,
  company: '晨星科技',
  uemail: `user${index + 1}@example.com`,
  gender: String((index % 2) + 1),
  avatar: index % 2 ? '' : `${index + 1}.svg`,
  mnumber: `A${1001 + index}`,
  meetingid: 60_000_001 + index,
  password,
  configuration: new Map(),
});

/** Two meetings that are always running and in which all members may do everything. */
const openMeetings = (creator: User): Meeting[] =>
  [
    { confid: '10000001', theme: '产品周会', password: '' },
    { confid: '10000002', theme: '预算评审', password: '123456' },
  ].map(({ confid, ...given }) => {
    // These values go into the meeting twice: spread over its fields, and kept together as
    // `restartWith`. `newMeeting` merges the settings into a new object, so later changes to the
    // meeting's settings leave the ones in `restartWith` alone.
    const restartWith = { ...given, capacity: 10_000, settings: { is_allow_join_before_host: 2 } };
    return newMeeting(creator, confid, { ...restartWith, restartWith });
  });

/** Returns the date of a full hour in UTC+8, some days from today. */
const at = (days: number, hours: number) =>
  `${dateTime(nowInSeconds() + days * day).slice(0, 10)} ${String(hours).padStart(2, '0')}:00:00`;

/** Schedules sample meetings of a user: single ones and series, with and without a password. */
function scheduleMeetings(store: Store, user: User) {
  const defaults = { duration: hour, timezone: 'Asia/Shanghai', accid: '-1', confid: '', password: '' };
  // `more` comes last, so it can replace any default, including the cycle fields that otherwise
  // describe a single meeting.
  const schedule = (theme: string, start_time: string, more: object = {}) =>
    reserve(store, user, { ...defaults, theme, start_time, cycle_type: 0, cycle_id: '', ...more });
  schedule('客户方案沟通', dateTime(nowInSeconds() + 40 * minute), { duration: 45 * minute });
  schedule(`${user.department}例会`, at(1, 10), { cycle_type: 3, cycle_info: { cycle_end: [1, 8] } });
  schedule('候选人面试', at(1, 14), { password: '8866' });
  schedule('每日站会', at(2, 9), {
    duration: 15 * minute,
    cycle_type: 2,
    cycle_info: { cycle_end: [1, 15] },
  });
  schedule('季度总结会', at(5, 15), { duration: 2 * hour });

  // Gives `cycle_info` a checked type, which `more: object` can't do.
  const series = (theme: string, start: string, cycle_type: number, cycle_info: CycleInfo) =>
    schedule(theme, start, { cycle_type, cycle_info });
  // Only the series with cycle type 5 need these fields. The four calls below use the custom types
  // 1 to 4, one each.
  const byRule = (cycle_custom_type: number, cycle_interval: number, cycle_custom_options: number[]) => ({
    cycle_custom_type,
    cycle_interval,
    cycle_custom_options,
  });
  // Only the date from `at` is used; the hour 23 is cut off. The written offset makes the result
  // the last second of that day in UTC+8, whatever the time zone of the computer. `Date.parse`
  // returns milliseconds, hence the division.
  const until = (days: number) => [0, Date.parse(`${at(days, 23).slice(0, 10)}T23:59:59+08:00`) / 1000];
  series('值班交接', at(1, 8), 1, { cycle_end: until(14) });
  series('月度复盘', at(3, 16), 4, { cycle_end: [1, 6] });
  series('版本检查', at(2, 11), 5, { ...byRule(1, 3, []), cycle_end: [1, 10] });
  series('双周评审', at(2, 15), 5, { ...byRule(2, 2, [1, 4]), cycle_end: until(90) });
  series('账单核对', at(2, 17), 5, { ...byRule(3, 1, [1, 15]), cycle_end: [1, 6] });
  series('部门聚会', at(2, 18), 5, { ...byRule(4, 1, [6, 5]), cycle_end: until(200) });
}

/** Meetings of the host app: one with groups, and a webinar. */
const hostMeetings = ({ id, username }: User): HostMeeting[] => {
  const creator = {
    createuid: String(id),
    createuname: username,
    starttime: at(0, 9),
    ischat: '1',
    state: '1',
  };
  // `gid` counts from 1 but `gindex` from 0, both as strings. The groups start without members.
  const groups = ['一组', '二组'].map((gname, index) => ({
    tid: '1',
    gid: String(index + 1),
    gindex: String(index),
    gname,
    uid: [],
  }));
  return [
    {
      record: {
        ...creator,
        confid: '20000001',
        seqid: '1',
        theme: '新员工培训',
        confidtype: '1',
        conftype: '1',
        isgroup: '1',
      },
      groups: { tid: '1', tname: '培训分组', seq: '0', isallowfreejoingroup: '1', groupinfo: groups },
      owners: new Map(),
      audience: new Map(),
    },
    {
      record: {
        ...creator,
        confid: '20000002',
        seqid: '2',
        liveseqid: '90000002',
        theme: '新品发布会',
        confidtype: '2',
        conftype: '4',
      },
      owners: new Map(),
      audience: new Map(),
    },
  ];
};

const templates = (users: User[]) =>
  users.flatMap(({ id: userid }, owner) =>
    [
      { rulename: '部门分组', groups: ['产品', '研发', '市场'] },
      { rulename: '培训分组', groups: ['红队', '蓝队'] },
    ].map(({ rulename, groups }, index) => {
      // Ids stay unique among templates while a user has at most ten, and among groups while a
      // template has at most ten. The second user gets the templates 20 and 21, and template 20
      // has the groups 200, 201 and 202.
      const id = 10 * (owner + 1) + index;
      const details = groups.map((groupname, groupsort) => ({
        id: 10 * id + groupsort,
        ruleid: id,
        groupname,
        groupsort,
      }));
      return { id, userid, rulename, details };
    }),
  );

/** Creates the sample data, which has something to show on every screen for every sample user. */
export function sampleStore(): Store {
  const users = people.map(sampleUser);
  const { past, rollCalls } = samplePast(users);
  // The first user owns the running meetings and, below, the host meetings.
  const running = openMeetings(users[0]!);
  const store: Store = {
    users: new Map(users.map((user) => [user.id, user])),
    codes: new Map(),
    wrongCodeTimes: [],
    signedOut: new Set(),
    meetings: new Map(running.map((meeting) => [meeting.uuid, meeting])),
    presence: new Map(),
    reservations: new Map(),
    formerReservations: [],
    excludedDays: new Map(),
    past,
    rollCalls: new Map(rollCalls.map((rollCall) => [rollCall.id, rollCall])),
    templates: templates(users),
    hostMeetings: hostMeetings(users[0]!),
  };
  // Has to come last, as `reserve` works on the finished store. Its results aren't needed here.
  for (const user of users) scheduleMeetings(store, user);
  return store;
}
