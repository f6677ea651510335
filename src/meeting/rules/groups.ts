import { GroupState, type MeetGroup, type MeetGroupInfo, type Settings } from '../../api/records/meeting';
import type { Member } from '../Member';

interface GroupFacts {
  /** The groups of the main meeting, also while the person is in one of them. */
  group: MeetGroup | undefined;
  settings: Settings;
  isHost: boolean;
  /** The group to which the person belongs, or "". */
  groupUuid: string;
}

type OwnGroup = Pick<GroupFacts, 'group' | 'groupUuid'>;

export const ownGroup = ({ group, groupUuid }: OwnGroup): MeetGroupInfo | undefined =>
  groupUuid ? group?.group_list_info?.find(({ uuid }) => uuid === groupUuid) : undefined;

/** The group that the person is to join now: a discussion runs in it. The host goes where it is asked to. */
export const groupToJoin = ({ isHost, ...facts }: OwnGroup & { isHost: boolean }) =>
  facts.group?.state === GroupState.running && !isHost ? ownGroup(facts) : undefined;

/** Members may choose their group themselves, and this one has none yet. */
export const mustChooseGroup = ({ group, settings, isHost, groupUuid }: GroupFacts): boolean =>
  Boolean(group?.state && group.group_list_info?.length) &&
  !groupUuid &&
  settings.is_allow_group_select === 1 &&
  !isHost;

/** A group with those who belong to it. */
export interface GroupMembers {
  group: MeetGroupInfo;
  members: readonly Member[];
}

/** Who belongs to which group; who is in none of them, the person at this device first. */
export function splitUp(members: readonly Member[], list: readonly MeetGroupInfo[]) {
  const belongTo = new Map(list.map(({ uuid }) => [uuid, [] as Member[]]));
  const unassigned: Member[] = [];
  for (const member of members) (belongTo.get(member.group_uuid) ?? unassigned).push(member);
  return {
    groups: list.map((group): GroupMembers => ({ group, members: belongTo.get(group.uuid) ?? [] })),
    unassigned: unassigned.sort((one, other) => Number(other.isSelf) - Number(one.isSelf)),
  };
}
