import { type MemberDataModel, Role } from '../../api/records/member';
import { formatToNormal } from '../../core/dates';
import { attendanceLength } from '../../core/durations';
import { groupBy } from '../../core/groupBy';
import { timeText } from './pastMeetings';

/** From somebody's coming to their going; who came back has another one. */
export interface Stay {
  id: number;
  userid: string;
  username: string;
  role?: number;
  /** In seconds, 0 when the service has missed it. */
  joinTime: number;
  leftTime: number;
}

/** Nobody leaves before they have come. */
export const staysOf = (members: readonly MemberDataModel[]): Stay[] =>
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

export function sorted(stays: readonly Stay[], order: Order): Stay[] {
  const key = ORDERS[order];
  return [...stays].sort((one, other) => (one[key] < other[key] ? -1 : Number(one[key] > other[key])));
}

/** The stays of each person as the list shows them: people of one name stand together. */
export const byName = (stays: readonly Stay[]) => [...groupBy(stays, ({ username }) => username).values()];

const TITLES: { [role: number]: string } = { [Role.host]: '主持人', [Role.coHost]: '主讲人' };

/** What stands behind the name: (主持人,我) */
export function notesOf({ role = 0, userid }: Stay, ownId: string | undefined): string {
  const notes = [TITLES[role], userid && userid === ownId && '我'].filter(Boolean);
  return notes.length ? `(${notes.join()})` : '';
}

export const lengthOf = ({ joinTime, leftTime }: Stay) =>
  joinTime && leftTime ? attendanceLength(leftTime - joinTime) : '未知';

export const COLUMNS = ['参会人', '入会时间', '离会时间', '在会时长'];

/** The rows of an exported table: every stay, or the first one of each person. */
export function tableOf(stays: readonly Stay[], exportAll: boolean): string[][] {
  const people = groupBy(stays, ({ userid, username }) => `${userid} ${username}`);
  const exported = exportAll ? stays : [...people.values()].flatMap(([first]) => first ?? []);
  return exported.map((stay) => [
    stay.username,
    timeText(stay.joinTime, formatToNormal),
    timeText(stay.leftTime, formatToNormal),
    lengthOf(stay),
  ]);
}
