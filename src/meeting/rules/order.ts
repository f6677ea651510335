import type { Member } from '../Member';

type OrderedMember = Pick<Member, 'memid' | 'isSelf' | 'isTop' | 'isHost' | 'isCoHost' | 'is_spotlight'>;

interface OrderOptions {
  /** The user has dragged members to other positions. */
  customOrder: boolean;
  /** The member on whom the user has locked the main view. */
  lockedMemid?: string;
}

function rank(member: OrderedMember, { customOrder, lockedMemid }: OrderOptions): number {
  if (member.isTop) return 0;
  if (customOrder || member.isSelf) return 1;
  if (member.isHost) return 2;
  if (member.isCoHost) return 3;
  if (member.memid === lockedMemid) return 4;
  return member.is_spotlight ? 5 : 6;
}

/** Sorts members for the member list and the gallery. Those with the same rank keep their order. */
export function memberOrder<M extends OrderedMember>(members: readonly M[], options: OrderOptions): M[] {
  const ranks: M[][] = [[], [], [], [], [], [], []];
  for (const member of members) ranks[rank(member, options)]!.push(member);
  return ranks.flat();
}

/** Returns a copy of the list in which one member was moved before the one that is now at `index`. */
export function withMoved<M extends { memid: string }>(
  members: readonly M[],
  memid: string,
  index: number,
): M[] {
  const from = members.findIndex((member) => member.memid === memid);
  const others = members.filter((member) => member.memid !== memid);
  if (from >= 0) others.splice(from < index ? index - 1 : index, 0, members[from]!);
  return others;
}

/**
 * Returns the index at which a dragged member is dropped: before another member, or at the end. Returns `undefined` if
 * the drop isn't allowed, because pinned members stay together at the front.
 */
export function dropIndex<M extends Pick<Member, 'memid' | 'isTop'>>(
  members: readonly M[],
  memid: string,
  before?: string,
): number | undefined {
  const indexOf = (wanted?: string) => members.findIndex((member) => member.memid === wanted);
  const [from, to] = [indexOf(memid), before === undefined ? members.length : indexOf(before)];
  if (from < 0 || to < 0) return undefined;
  const pinnedCount = members.filter(({ isTop }) => isTop).length;
  return (from < pinnedCount ? to <= pinnedCount : to >= pinnedCount) ? to : undefined;
}
