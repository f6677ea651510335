import { BAD_REPLY } from './failures';
import type { MeetingActor } from './meeting';
import { operation, requireArguments } from './operation';
import type { GroupAction, GroupMode } from './records/meeting';
import { MemberDataModel } from './records/member';
import { allItems } from './reply';
import { del, get, path, post, put } from './transport';

// In all operations on groups, `uuid` is that of the main meeting, even if the user is in a group.

export const httpCreateAndStartGroup = operation(
  ({ uuid, ...body }: MeetingActor & { state: GroupAction; mode?: GroupMode; group_num?: number }) =>
    post(path`/cc/v1/conferences/group/${uuid}/set`, body),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator') },
);

export const httpMeetingGroupSendBroadcast = operation(
  ({ uuid, ...body }: MeetingActor & { content: string }) =>
    post(path`/cc/v1/conferences/group/${uuid}/broadcast`, body),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'content') },
);

type GroupTarget = MeetingActor & { group_uuid: string | undefined };

/** Asks the host to join the group in which the user is. */
export const httpMeetingGroupInviteHost = operation(
  ({ uuid, ...body }: GroupTarget) => post(path`/cc/v1/conferences/group/${uuid}/request_host_join`, body),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'group_uuid') },
);

export const httpAddMeetingGroup = operation(
  ({ uuid, ...body }: MeetingActor & { group_name: string }) =>
    post(path`/cc/v1/conferences/group/info/${uuid}/add`, body),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'group_name') },
);

export const httpEditMeetingGroup = operation(
  ({ uuid, ...body }: GroupTarget & { group_name: string }) =>
    put(path`/cc/v1/conferences/group/info/${uuid}/edit`, body),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'group_uuid', 'group_name') },
);

export const httpDeleteMeetingGroup = operation(
  ({ uuid, ...body }: GroupTarget) => del(path`/cc/v1/conferences/group/info/${uuid}/del`, body),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'group_uuid') },
);

/** Moves members between the main meeting and its groups. `from` and `to` are uuids. */
export const httpMoveMeetingGroupMember = operation(
  ({
    uuid,
    from,
    ...body
  }: MeetingActor & { mems: string[]; from: string | undefined; to: string | undefined }) =>
    put(path`/cc/v1/conferences/group/${uuid}/member`, { ...body, form: from }),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator', 'mems', 'from', 'to'), isHurried: true },
);

/** Loads the members of the main meeting and of all groups. */
export const httpGetGroupMeetingAllMember = operation(
  ({ uuid, operator }: MeetingActor) => get(path`/cc/v1/conferences/group/info/${uuid}/get`, { operator }),
  { check: requireArguments(BAD_REPLY, 'uuid', 'operator'), read: allItems(MemberDataModel) },
);
