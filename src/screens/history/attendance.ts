import { type MemberDataModel, Role } from '../../api/records/member';
import { formatToNormal } from '../../core/dates';
import { attendanceLength } from '../../core/durations';
import { groupBy } from '../../core/groupBy';
import { timeText } from './pastMeetings';

/** The time from a member's joining to their leaving. A member who rejoins has several visits. */
export interface Visit {
  id: number;
  userid: string;
  username: string;
  role?: number;
  /** In seconds since 1970, 0 if the service hasn't recorded it. */
  joinTime: number;
  leftTime: number;
}

/** Reads the service's records. A leaving time before the joining time is wrong, so it counts as not recorded. */
export const visitsOf = (members: readonly MemberDataModel[]): Visit[] =>
  members.map(({ userid = '', username = '', role, join_time = 0, left_time = 0 }, id) => ({
    id,
    userid,
    username,
    role,
    joinTime: join_time,
    leftTime: left_time >= join_time ? left_time : 0,
  }));

const ORDERS = {
  参会人名称: 'username',
  入会时间: 'joinTime',
  离会时间: 'leftTime',
} as const;
export type Order = keyof typeof ORDERS;
export const orders = Object.keys(ORDERS) as Order[];

export function sorted(visits: readonly Visit[], order: Order): Visit[] {
  const key = ORDERS[order];
  return [...visits].sort((one, other) => (one[key] < other[key] ? -1 : Number(one[key] > other[key])));
}

/** Groups visits by name, as the list shows them. */
export const byName = (visits: readonly Visit[]) => [...groupBy(visits, ({ username }) => username).values()];

const TITLES: { [role: number]: string } = { [Role.host]: '主持人', [Role.coHost]: '主讲人' };

/** The text after a name, for example (主持人,我). */
export function notesOf({ role = 0, userid }: Visit, ownId: string | undefined): string {
  const notes = [TITLES[role], userid && userid === ownId && '我'].filter(Boolean);
  return notes.length ? `(${notes.join()})` : '';
}

export const durationOf = ({ joinTime, leftTime }: Visit) =>
  joinTime && leftTime ? attendanceLength(leftTime - joinTime) : '未知';

export const COLUMNS = ['参会人', '入会时间', '离会时间', '在会时长'];

/** The rows of the exported spreadsheet: all visits, or only the first one of each person. */
export function tableOf(visits: readonly Visit[], exportAll: boolean): string[][] {
  const people = groupBy(visits, ({ userid, username }) => `${userid} ${username}`);
  const exported = exportAll ? visits : [...people.values()].flatMap(([first]) => first ?? []);
  return exported.map((visit) => [
    visit.username,
    timeText(visit.joinTime, formatToNormal),
    timeText(visit.leftTime, formatToNormal),
    durationOf(visit),
  ]);
}
