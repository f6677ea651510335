import { ConferenceType, GroupMode, GroupState, type MeetGroup } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { broadcastMeetingEvent, broadcastMemberEvent } from './announce';
import { broadcastGroupChange, changeSettings } from './attendance';
import type { MeetingServer } from './MeetingServer';
import { Refusal } from './Refusal';
import { allMembers, groupsOf, newMeeting, roomsOf } from './rooms';
import type { Meeting, Member, Store } from './Store';

/** Updates the record of the groups in the main meeting, and its copy in each group. */
export function updateGroup(store: Store, main: Meeting, values: MeetGroup) {
  Object.assign(main.group, values);
  for (const room of groupsOf(store, main)) {
    room.group = { ...main.group, master_uuid: main.uuid };
  }
}

/** Adds a group, which is a meeting of its own and starts with the settings of the main meeting. */
export function addGroup({ store }: MeetingServer, main: Meeting, name: string) {
  const { confid, settings, accid, password, capacity } = main;
  const creator = store.users.get(Number(main.creator))!;
  const room = newMeeting(creator, confid, {
    theme: name,
    conf_type: ConferenceType.group,
    settings,
    accid,
    password,
    capacity,
  });
  store.meetings.set(room.uuid, room);
  const groups = [...(main.group.group_list_info ?? []), { uuid: room.uuid, name }];
  updateGroup(store, main, { group_list_info: groups });
  return { uuid: room.uuid, name };
}

/** Removes a group from the list. Its room stays until the meeting ends, because members may not have returned yet. */
export function removeGroup({ store }: MeetingServer, main: Meeting, uuid: string) {
  const isUsed = main.group.state === GroupState.running && store.meetings.get(uuid)?.members.size;
  if (isUsed) throw new Refusal(303050, '讨论组内还有成员，无法删除');
  const groups = (main.group.group_list_info ?? []).filter((one) => one.uuid !== uuid);
  updateGroup(store, main, { group_list_info: groups });
  for (const member of allMembers(store, main)) if (member.group_uuid === uuid) member.group_uuid = '';
}

export function createGroups(server: MeetingServer, main: Meeting, mode: GroupMode, count: number) {
  if (main.group.state === GroupState.running) throw new Refusal(303051, '分组讨论正在进行');
  for (const { uuid = '' } of main.group.group_list_info ?? []) removeGroup(server, main, uuid);
  const groups = Array.from({ length: count }, (_, index) => addGroup(server, main, `讨论组${index + 1}`));
  updateGroup(server.store, main, { mode, state: GroupState.created, start_time: 0 });
  if (mode === GroupMode.free) changeSettings(server, main, { is_allow_group_select: 1 });
  if (mode !== GroupMode.automatic) return;
  // includes members who haven't returned from their previous group yet
  allMembers(server.store, main)
    .filter(({ mem_type, role }) => mem_type === MemType.meeting && role !== Role.host)
    .forEach((member, index) => {
      member.group_uuid = groups[index % count]!.uuid;
    });
}

/** Returns the main meeting and its current groups. */
export const mainAndGroups = (store: Store, main: Meeting) => [main, ...groupsOf(store, main)];

export const broadcastToRooms = (server: MeetingServer, main: Meeting, event: string, payload?: object) => {
  for (const room of mainAndGroups(server.store, main)) broadcastMeetingEvent(server, room, event, payload);
};

/** Assigns members to a group, or to none if `to` is the main meeting. */
export function assignToGroup(server: MeetingServer, main: Meeting, members: Member[], to: string) {
  for (const member of members) {
    member.group_uuid = to === main.uuid ? '' : to;
    for (const room of roomsOf(server.store, main)) {
      broadcastMemberEvent(server, room, 'conf.group_move', { memid: member.memid, uuid: to });
    }
  }
  broadcastGroupChange(server, main);
}

/** Assigns a new member to the group with the fewest members. */
export function assignToSmallestGroup(server: MeetingServer, main: Meeting, member: Member) {
  const everybody = allMembers(server.store, main);
  const memberCount = (group: Meeting) =>
    everybody.filter(({ group_uuid }) => group_uuid === group.uuid).length;
  const [smallest] = groupsOf(server.store, main).sort((a, b) => memberCount(a) - memberCount(b));
  if (smallest && member.role !== Role.host) assignToGroup(server, main, [member], smallest.uuid);
}
