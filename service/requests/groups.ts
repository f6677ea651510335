import * as v from 'valibot';
import { GroupAction, GroupMode, GroupState, type MeetGroup } from '../../src/api/records/meeting';
import { MemType, Role } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { presentIn, tell, tellMeeting, tellMembers } from '../announce';
import { text, whole } from '../input';
import { Refusal } from '../Refusal';
import { managed, memberRoute, Rank } from '../rights';
import {
  everybodyIn,
  groupsOf,
  hostOf,
  mainOf,
  newMeeting,
  now,
  requireMeeting,
  roomsOf,
  whereIs,
} from '../rooms';
import type { Site } from '../Site';
import type { Meeting, Member, World } from '../World';
import { messageFrom } from './chat';
import { changeSettings } from './control';

const group = '/cc/v1/conferences/group/:uuid';
const info = '/cc/v1/conferences/group/info/:uuid';
const groupName = v.pipe(text, v.trim(), v.minLength(1), v.maxLength(50));

/** Groups have a record of the main one's state, and know where that is. */
function updateGroup(world: World, main: Meeting, values: MeetGroup) {
  Object.assign(main.group, values);
  for (const room of groupsOf(world, main)) {
    room.group = { ...main.group, master_uuid: main.uuid };
  }
}

/** A group is a meeting of its own, with the main meeting's settings to begin with. */
function addGroup({ world }: Site, main: Meeting, name: string) {
  const { confid, settings, accid, password, capacity } = main;
  const creator = world.users.get(Number(main.creator))!;
  const room = newMeeting(creator, confid, {
    theme: name,
    conf_type: 5,
    settings,
    accid,
    password,
    capacity,
  });
  world.meetings.set(room.uuid, room);
  const groups = [...(main.group.group_list_info ?? []), { uuid: room.uuid, name }];
  updateGroup(world, main, { group_list_info: groups });
  return { uuid: room.uuid, name };
}

function removeGroup({ world }: Site, main: Meeting, uuid: string) {
  if (world.meetings.get(uuid)?.members.size) throw new Refusal(303050, '讨论组内还有成员，无法删除');
  world.meetings.delete(uuid);
  const groups = (main.group.group_list_info ?? []).filter((one) => one.uuid !== uuid);
  updateGroup(world, main, { group_list_info: groups });
  for (const member of everybodyIn(world, main)) if (member.group_uuid === uuid) member.group_uuid = '';
}

function createGroups(site: Site, main: Meeting, mode: GroupMode, count: number) {
  if (main.group.state === GroupState.running) throw new Refusal(303051, '分组讨论正在进行');
  for (const { uuid = '' } of main.group.group_list_info ?? []) removeGroup(site, main, uuid);
  const groups = Array.from({ length: count }, (_, index) => addGroup(site, main, `讨论组${index + 1}`));
  updateGroup(site.world, main, { mode, state: GroupState.created, start_time: 0 });
  if (mode === GroupMode.free) changeSettings(site, main, { is_allow_group_select: 1 });
  if (mode !== GroupMode.automatic) return;
  presentIn(main)
    .filter(({ role }) => role !== Role.host)
    .forEach((member, index) => {
      member.group_uuid = groups[index % count]!.uuid;
    });
}

const tellRooms = (site: Site, main: Meeting, event: string, payload?: object) => {
  for (const room of roomsOf(site.world, main)) tellMeeting(site, room, event, payload);
};

/** People may choose their own way where the host allows it. */
function mayMoveMyself(main: Meeting, to: string): boolean {
  const { is_allow_group_select, is_allow_group_return } = main.settings;
  if (to === main.uuid) return !!is_allow_group_return || main.group.state !== GroupState.running;
  return !!is_allow_group_select;
}

/** Where a member belongs: `to` is a group or the main meeting. */
export function assign(site: Site, main: Meeting, members: Member[], to: string) {
  for (const member of members) {
    member.group_uuid = to === main.uuid ? '' : to;
    for (const room of roomsOf(site.world, main)) {
      tellMembers(site, room, 'conf.group_move', { memid: member.memid, uuid: to });
    }
  }
  for (const room of roomsOf(site.world, main)) tell(site, room, presentIn(room), 'conf.group_mem_change');
}

/** Newcomers go where the fewest are, when the host wants it so. */
export function assignToSmallestGroup(site: Site, main: Meeting, member: Member) {
  const everybody = everybodyIn(site.world, main);
  const size = (group: Meeting) => everybody.filter(({ group_uuid }) => group_uuid === group.uuid).length;
  const [smallest] = groupsOf(site.world, main).sort((a, b) => size(a) - size(b));
  if (smallest && member.role !== Role.host) assign(site, main, [member], smallest.uuid);
}

/** Whether a member may enter this room of its meeting now. */
export function mayEnterRoom(main: Meeting, room: Meeting, member: Member): boolean {
  const running = main.group.state === GroupState.running;
  if (room !== main) return running && member.group_uuid === room.uuid;
  return !running || member.role === Role.host || !member.group_uuid || !!main.settings.is_allow_group_return;
}

export const groupRoutes = [
  memberRoute(
    `POST ${group}/set`,
    Rank.host,
    {
      state: v.enum(GroupAction),
      mode: v.optional(v.enum(GroupMode), GroupMode.automatic),
      group_num: v.optional(v.pipe(whole, v.minValue(1), v.maxValue(50)), 1),
    },
    ({ site, meeting, input: { state, mode, group_num } }) => {
      const main = mainOf(site.world, meeting);
      if (state === GroupAction.end) {
        updateGroup(site.world, main, { state: GroupState.ended });
        return tellRooms(site, main, 'conf.group_close');
      }
      if (state !== GroupAction.start) createGroups(site, main, mode, group_num);
      if (state === GroupAction.create) return tellMeeting(site, main, 'conf.group_open');
      if (!main.group.group_list_info?.length) throw new Refusal(303052, '请先创建讨论组');
      const start_time = now();
      updateGroup(site.world, main, { state: GroupState.running, start_time });
      tellRooms(site, main, state === GroupAction.start ? 'conf.group_start' : 'conf.group_open_start', {
        start_time,
      });
    },
  ),

  memberRoute(`POST ${info}/add`, Rank.host, { group_name: groupName }, ({ site, meeting, input }) => {
    const main = mainOf(site.world, meeting);
    tellRooms(site, main, 'conf.group_info_add', addGroup(site, main, input.group_name));
  }),

  memberRoute(
    `PUT ${info}/edit`,
    Rank.host,
    { group_uuid: text, group_name: groupName },
    ({ site, meeting, input: { group_uuid, group_name } }) => {
      const main = mainOf(site.world, meeting);
      const found = main.group.group_list_info?.find(({ uuid }) => uuid === group_uuid);
      if (!found) throw new Refusal(ResultCode.noSuchGroup, '讨论组不存在');
      found.name = group_name;
      requireMeeting(site.world, group_uuid).theme = group_name;
      tellRooms(site, main, 'conf.group_info_update', { ...found });
    },
  ),

  memberRoute(`DELETE ${info}/del`, Rank.host, { group_uuid: text }, ({ site, meeting, input }) => {
    const main = mainOf(site.world, meeting);
    removeGroup(site, main, input.group_uuid);
    tellRooms(site, main, 'conf.group_info_del', { uuid: input.group_uuid });
  }),

  memberRoute(`GET ${info}/get`, Rank.attendee, {}, ({ site, meeting }) => ({
    data: everybodyIn(site.world, meeting).filter(({ mem_type }) => mem_type === MemType.meeting),
  })),

  memberRoute(
    `PUT ${group}/member`,
    Rank.attendee,
    { mems: v.pipe(v.array(text), v.minLength(1)), form: text, to: text },
    (call) => {
      const { site, meeting, me, input } = call;
      const main = mainOf(site.world, meeting);
      const known = roomsOf(site.world, main).some(({ uuid }) => uuid === input.to);
      if (!known) throw new Refusal(ResultCode.noSuchGroup, '讨论组不存在');
      const onlyMe = input.mems.every((memid) => memid === me.memid);
      if (me.role !== Role.host && !(onlyMe && mayMoveMyself(main, input.to))) {
        throw new Refusal(ResultCode.denied, '主持人不允许自行选择讨论组');
      }
      const members = managed(
        call,
        input.mems.map((memid) => ({ memid })),
      ).map(({ member }) => member);
      assign(site, main, members, input.to);
    },
  ),

  memberRoute(
    `POST ${group}/broadcast`,
    Rank.host,
    { content: v.pipe(text, v.minLength(1), v.maxLength(200)) },
    ({ site, meeting, me, input }) => {
      const message = messageFrom(me, { msg: input.content });
      for (const room of roomsOf(site.world, meeting)) {
        tell(site, room, presentIn(room), 'conf.group_broadcast', { chat_msgs: [message] });
      }
    },
  ),

  memberRoute(
    `POST ${group}/request_host_join`,
    Rank.attendee,
    { group_uuid: text },
    ({ site, meeting, me, input }) => {
      if (!site.world.meetings.get(input.group_uuid)?.members.has(me.memid)) {
        throw new Refusal(ResultCode.denied, '您不在该讨论组中');
      }
      const host = hostOf(site.world, meeting);
      const place = host && whereIs(site.world, host.memid);
      if (!place) throw new Refusal(303054, '主持人不在会议中');
      tell(site, place.room, [place.member], 'request.host_join_group', { uuid: input.group_uuid });
    },
  ),
];
