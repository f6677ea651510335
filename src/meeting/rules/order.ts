import type { Member } from '../Member';

type Placed = Pick<Member, 'memid' | 'isSelf' | 'isTop' | 'isHost' | 'isCoHost' | 'is_spotlight'>;

export interface Arrangement {
  /** The person has dragged members to their places. */
  customOrder: boolean;
  /** The member to whom the main view is locked. */
  lockedMemid?: string;
}

function rank(member: Placed, { customOrder, lockedMemid }: Arrangement): number {
  if (member.isTop) return 0;
  if (customOrder || member.isSelf) return 1;
  if (member.isHost) return 2;
  if (member.isCoHost) return 3;
  if (member.memid === lockedMemid) return 4;
  return member.is_spotlight ? 5 : 6;
}

/** The order of the member list and the gallery: by rank, and among equals as they are given. */
export function memberOrder<M extends Placed>(members: readonly M[], arrangement: Arrangement): M[] {
  const ranks: M[][] = [[], [], [], [], [], [], []];
  for (const member of members) ranks[rank(member, arrangement)]!.push(member);
  return ranks.flat();
}

/** `members` with one of them taken out and put before the one that is now at `index`. */
export function moved<M extends { memid: string }>(members: readonly M[], memid: string, index: number): M[] {
  const from = members.findIndex((member) => member.memid === memid);
  const others = members.filter((member) => member.memid !== memid);
  if (from >= 0) others.splice(from < index ? index - 1 : index, 0, members[from]!);
  return others;
}

/**
 * Where a member lands that is dragged before another, or to the end: nowhere if it would leave the pinned ones or
 * push in among them.
 */
export function landing<M extends Pick<Member, 'memid' | 'isTop'>>(
  members: readonly M[],
  memid: string,
  before?: string,
): number | undefined {
  const indexOf = (wanted?: string) => members.findIndex((member) => member.memid === wanted);
  const [from, to] = [indexOf(memid), before === undefined ? members.length : indexOf(before)];
  if (from < 0 || to < 0) return undefined;
  const pinned = members.filter(({ isTop }) => isTop).length;
  return (from < pinned ? to <= pinned : to >= pinned) ? to : undefined;
}
