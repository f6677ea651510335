/*
 * Lets the host create, start, change and close group rooms, and lets members move between them or
 * call the host. A request may arrive from the main meeting or one of its groups, so handlers that
 * change groups first resolve the main meeting, which holds the group list and state. They alter
 * the store before they push, so that clients who ask again on a message find the new state.
 * Assigning a member to a room is separate from entering it, which the client does with a join
 * request.
 */
import * as v from 'valibot';
import { GroupAction, GroupMode, GroupState } from '../../src/api/records/meeting';
import { MemType, Role } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { broadcastMeetingEvent, membersInside, notify } from '../announce';
import {
  addGroup,
  assignToGroup,
  broadcastToRooms,
  createGroups,
  mainAndGroups,
  removeGroup,
  updateGroup,
} from '../groups';
import { integer, text } from '../input';
import { Refusal } from '../Refusal';
import { mayMoveMyself, memberRoute, Rank, requireManageable } from '../rights';
import {
  allMembers,
  findPlace,
  hostOf,
  mainMeetingOf,
  nowInSeconds,
  requireMeeting,
  roomsOf,
} from '../rooms';
import { messageFrom } from './chat';

const GROUP_PATH = '/cc/v1/conferences/group/:uuid';
const GROUP_INFO_PATH = '/cc/v1/conferences/group/info/:uuid';
/**
 * Trims before measuring, so a name of nothing but spaces is refused and spaces at the ends don't
 * count towards the 50 characters.
 */
const groupName = v.pipe(text, v.trim(), v.minLength(1), v.maxLength(50));

export const groupRoutes = [
  memberRoute(
    `POST ${GROUP_PATH}/set`,
    Rank.host,
    {
      state: v.enum(GroupAction),
      mode: v.optional(v.enum(GroupMode), GroupMode.automatic),
      group_num: v.optional(v.pipe(integer, v.minValue(1), v.maxValue(50)), 1),
    },
    ({ server, meeting, input: { state, mode, group_num } }) => {
      const main = mainMeetingOf(server.store, meeting);
      if (state === GroupAction.end) {
        // Nobody is moved here: the state changes, and the members return when their clients react
        // to the push.
        updateGroup(server.store, main, { state: GroupState.ended });
        return broadcastToRooms(server, main, 'conf.group_close');
      }
      // One route covers three ways to begin. `create` makes groups and stops after the push,
      // `start` skips this line and runs the existing ones, and the remaining action does both in
      // one go.
      if (state !== GroupAction.start) createGroups(server, main, mode, group_num);
      if (state === GroupAction.create) return broadcastMeetingEvent(server, main, 'conf.group_open');
      // Reached with an empty or absent list when `start` comes before any groups were created.
      if (!main.group.group_list_info?.length) throw new Refusal(303052, '请先创建讨论组');
      // Taken once, so that the stored time and the pushed one are equal.
      const start_time = nowInSeconds();
      updateGroup(server.store, main, { state: GroupState.running, start_time });
      broadcastToRooms(
        server,
        main,
        state === GroupAction.start ? 'conf.group_start' : 'conf.group_open_start',
        {
          start_time,
        },
      );
    },
  ),

  memberRoute(
    `POST ${GROUP_INFO_PATH}/add`,
    Rank.host,
    { group_name: groupName },
    ({ server, meeting, input }) => {
      const main = mainMeetingOf(server.store, meeting);
      // The argument is evaluated first, so the group already exists when the push goes out, and
      // its description becomes the payload.
      broadcastToRooms(server, main, 'conf.group_info_add', addGroup(server, main, input.group_name));
    },
  ),

  memberRoute(
    `PUT ${GROUP_INFO_PATH}/edit`,
    Rank.host,
    { group_uuid: text, group_name: groupName },
    ({ server, meeting, input: { group_uuid, group_name } }) => {
      const main = mainMeetingOf(server.store, meeting);
      const found = main.group.group_list_info?.find(({ uuid }) => uuid === group_uuid);
      if (!found) throw new Refusal(ResultCode.noSuchGroup, '讨论组不存在');
      // `found` is the entry in the store, so this renames the group in the main meeting's list.
      // The room has its own copy of the name as `theme`, and both have to change together.
      found.name = group_name;
      requireMeeting(server.store, group_uuid).theme = group_name;
      broadcastToRooms(server, main, 'conf.group_info_update', { ...found });
    },
  ),

  memberRoute(
    `DELETE ${GROUP_INFO_PATH}/del`,
    Rank.host,
    { group_uuid: text },
    ({ server, meeting, input }) => {
      const main = mainMeetingOf(server.store, meeting);
      // Collected while the group still exists. The filter goes by assignment, so it also finds
      // members who haven't entered the group yet.
      const members = allMembers(server.store, main).filter(
        ({ group_uuid }) => group_uuid === input.group_uuid,
      );
      removeGroup(server, main, input.group_uuid);
      // Precedes the push about the deletion, so clients learn of their new place before the group
      // disappears from their lists.
      assignToGroup(server, main, members, main.uuid);
      broadcastToRooms(server, main, 'conf.group_info_del', { uuid: input.group_uuid });
    },
  ),

  memberRoute(`GET ${GROUP_INFO_PATH}/get`, Rank.attendee, {}, ({ server, meeting }) => ({
    data: allMembers(server.store, meeting).filter(({ mem_type }) => mem_type === MemType.meeting),
  })),

  memberRoute(
    `PUT ${GROUP_PATH}/member`,
    Rank.attendee,
    { mems: v.pipe(v.array(text), v.minLength(1)), form: text, to: text },
    (request) => {
      const { server, meeting, me, input } = request;
      const main = mainMeetingOf(server.store, meeting);
      // The main meeting counts as a target too, which is how an assignment is undone.
      const known = mainAndGroups(server.store, main).some(({ uuid }) => uuid === input.to);
      if (!known) throw new Refusal(ResultCode.noSuchGroup, '讨论组不存在');
      // `every` would be true for an empty list, but the schema demands at least one member.
      const onlyMe = input.mems.every((memid) => memid === me.memid);
      // The route is open to attendees because of this case: whoever isn't the host may move
      // nobody but themselves, and only where `mayMoveMyself` agrees.
      if (me.role !== Role.host && !(onlyMe && mayMoveMyself(main, input.to))) {
        throw new Refusal(ResultCode.denied, '主持人不允许自行选择讨论组');
      }
      // The members are resolved and checked together before the first one is assigned.
      const members = requireManageable(
        request,
        input.mems.map((memid) => ({ memid })),
      ).map(({ member }) => member);
      assignToGroup(server, main, members, input.to);
    },
  ),

  memberRoute(
    `POST ${GROUP_PATH}/broadcast`,
    Rank.host,
    { content: v.pipe(text, v.minLength(1), v.maxLength(200)) },
    ({ server, meeting, me, input }) => {
      // Built once, so all rooms get the same message.
      const message = messageFrom(me, { msg: input.content });
      // Notifies room by room, because a push carries the id of the room in which the recipient
      // is.
      for (const room of roomsOf(server.store, meeting)) {
        notify(server, room, membersInside(room), 'conf.group_broadcast', { chat_msgs: [message] });
      }
    },
  ),

  memberRoute(
    `POST ${GROUP_PATH}/request_host_join`,
    Rank.attendee,
    { group_uuid: text },
    ({ server, meeting, me, input }) => {
      // An unknown group and one without the caller end in the same refusal.
      if (!server.store.meetings.get(input.group_uuid)?.members.has(me.memid)) {
        throw new Refusal(ResultCode.denied, '您不在该讨论组中');
      }
      const host = hostOf(server.store, meeting);
      // The host may be in another group at the moment, so the push goes to the room where the
      // host is now.
      const place = host && findPlace(server.store, host.memid);
      if (!place) throw new Refusal(303054, '主持人不在会议中');
      notify(server, place.room, [place.member], 'request.host_join_group', { uuid: input.group_uuid });
    },
  ),
];
