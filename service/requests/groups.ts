import * as v from 'valibot';
import { GroupAction, GroupMode, GroupState } from '../../src/api/records/meeting';
import { MemType, Role } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { presentIn, tell, tellMeeting } from '../announce';
import { addGroup, assign, createGroups, destinations, removeGroup, tellRooms, updateGroup } from '../groups';
import { text, whole } from '../input';
import { Refusal } from '../Refusal';
import { managed, mayMoveMyself, memberRoute, Rank } from '../rights';
import { everybodyIn, hostOf, mainOf, now, requireMeeting, roomsOf, whereIs } from '../rooms';
import { messageFrom } from './chat';

const group = '/cc/v1/conferences/group/:uuid';
const info = '/cc/v1/conferences/group/info/:uuid';
const groupName = v.pipe(text, v.trim(), v.minLength(1), v.maxLength(50));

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
    const members = everybodyIn(site.world, main).filter(({ group_uuid }) => group_uuid === input.group_uuid);
    removeGroup(site, main, input.group_uuid);
    assign(site, main, members, main.uuid);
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
      const known = destinations(site.world, main).some(({ uuid }) => uuid === input.to);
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
