import type { Member } from '../../../meeting/Member';

/** Returns the text after a member's name: their role, and whether it is the user. */
export function nameSuffix({
  isHost,
  isCoHost,
  isSelf,
}: Pick<Member, 'isHost' | 'isCoHost' | 'isSelf'>): string {
  const words = [isHost && '主持人', isCoHost && '主讲人', isSelf && '我'].filter(Boolean);
  return words.length ? `(${words.join(', ')})` : '';
}

export const nameAndRole = (member: Member) => member.username + nameSuffix(member);
