import { GroupState, type MeetGroup, type MeetGroupInfo, type Settings } from '../../api/records/meeting';
import type { Member } from '../Member';

interface GroupFacts {
  /** The groups of the main meeting, also while the user is in one of them. */
  group: MeetGroup | undefined;
  settings: Settings;
  isHost: boolean;
  /** The user's group, or an empty string. */
  groupUuid: string;
}

type OwnGroup = Pick<GroupFacts, 'group' | 'groupUuid'>;

export const ownGroup = ({ group, groupUuid }: OwnGroup): MeetGroupInfo | undefined =>
  groupUuid ? group?.group_list_info?.find(({ uuid }) => uuid === groupUuid) : undefined;

/**
 * The group that the user should join now, because the groups have started. The host joins groups only on invitation.
 */
export const groupToJoin = ({ isHost, ...facts }: OwnGroup & { isHost: boolean }) =>
  facts.group?.state === GroupState.running && !isHost ? ownGroup(facts) : undefined;

/** Whether the user has to choose a group. */
export const mustChooseGroup = ({ group, settings, isHost, groupUuid }: GroupFacts): boolean =>
  Boolean(group?.state && group.group_list_info?.length) &&
  !groupUuid &&
  settings.is_allow_group_select === 1 &&
  !isHost;

/** A group and its members. */
export interface GroupMembers {
  group: MeetGroupInfo;
  members: readonly Member[];
}

/** Sorts members by group. If the user has no group, they are the first of those without one. */
export function splitIntoGroups(members: readonly Member[], list: readonly MeetGroupInfo[]) {
  const byGroup = new Map(list.map(({ uuid }) => [uuid, [] as Member[]]));
  const unassigned: Member[] = [];
  for (const member of members) (byGroup.get(member.group_uuid) ?? unassigned).push(member);
  return {
    groups: list.map((group): GroupMembers => ({ group, members: byGroup.get(group.uuid) ?? [] })),
    unassigned: unassigned.sort((one, other) => Number(other.isSelf) - Number(one.isSelf)),
  };
}
