import type { Member } from '../../../meeting/Member';

/** What stands behind a member's name: what they are here, and whether that is the person at this device. */
export function nameSuffix({
  isHost,
  isCoHost,
  isSelf,
}: Pick<Member, 'isHost' | 'isCoHost' | 'isSelf'>): string {
  const words = [isHost && '主持人', isCoHost && '主讲人', isSelf && '我'].filter(Boolean);
  return words.length ? `(${words.join(', ')})` : '';
}

export const nameAndRole = (member: Member) => member.username + nameSuffix(member);
