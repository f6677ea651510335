import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { JoinType } from '../../src/api/records/meeting';
import { DeviceStatus, MemType, Role, Transfer } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { broadcastMemberEvent, notify } from '../announce';
import {
  addToRoom,
  makeHost,
  recordAttendance,
  removeFromRoom,
  removeMember,
  setRole,
  updateMembers,
} from '../attendance';
import { flag, name, optionalText, text } from '../input';
import { awaitArrival } from '../presence';
import { Refusal } from '../Refusal';
import { entryReply } from '../records';
import {
  type MemberRequest,
  mayDraw,
  memberRef,
  memberRefs,
  memberRoute,
  placesOf,
  Rank,
  requireAdmitted,
  requireManageable,
} from '../rights';
import { allMembers, findPlace, mainMeetingOf, nowInSeconds, type Place, roomsOf } from '../rooms';
import type { Member, Store } from '../Store';

const MEETING_PATH = '/cc/v1/conferences/:uuid';

const myPlace = ({ server, me }: MemberRequest<unknown>): Place[] => [findPlace(server.store, me.memid)!];

/** Pushes a request of the host to members. Their clients fulfil it, or ask the user first. */
const notifyEach = ({ server }: MemberRequest<unknown>, places: Place[], event: string) => {
  for (const { room, member } of places) notify(server, room, [member], event);
};

/** Gives a new `memid` to a member who is in no room at the moment. */
function changeMemid({ presence }: Store, member: Member) {
  const knownPresence = presence.get(member.memid);
  knownPresence?.cancelRemoval?.();
  presence.delete(member.memid);
  member.memid = randomUUID();
  if (knownPresence) presence.set(member.memid, knownPresence);
}

/** Moves members between the meeting and its waiting room. Groups have no waiting room of their own. */
function transfer({ server, meeting }: MemberRequest<unknown>, places: Place[], mem_type: MemType) {
  const main = mainMeetingOf(server.store, meeting);
  const moving = places.filter(({ member }) => member.mem_type !== mem_type);
  const members = moving.map(({ member }) => member);
  if (!members.length) return;
  for (const room of new Set(moving.map((place) => place.room))) {
    removeFromRoom(
      server,
      room,
      members.filter(({ memid }) => room.members.has(memid)),
    );
  }
  const changes = { mem_type, is_group: 0, is_handsup: 0, is_spotlight: 0, join_time: nowInSeconds() };
  for (const member of members) {
    recordAttendance(main, member);
    Object.assign(member, changes);
    if (mem_type === MemType.meeting && server.variants.has('newMemid')) changeMemid(server.store, member);
  }
  addToRoom(server, main, members);
  const event = mem_type === MemType.waiting ? 'require.join_waiting_room' : 'require.join_meeting';
  for (const member of members) {
    awaitArrival(server, member);
    notify(server, main, [member], event, entryReply(server, main, member, JoinType.join));
  }
}

export const memberRoutes = [
  memberRoute(`PUT ${MEETING_PATH}/mute`, Rank.coHost, { mute: flag, mems: memberRefs }, (request) => {
    const muted = Boolean(request.input.mute);
    const places = requireManageable(request, request.input.mems);
    for (const { room, member } of places) {
      const presence = request.server.store.presence.get(member.memid);
      const isMutePending = muted && (member.audio_status === DeviceStatus.on || !presence?.media);
      Object.assign(presence ?? {}, { muted, isMutePending });
      if (isMutePending) request.server.sfu.mute(room.uuid, member.memid);
    }
    notifyEach(request, places, muted ? 'require.mute' : 'request.unmute');
  }),

  memberRoute(`PUT ${MEETING_PATH}/video`, Rank.coHost, { video_off: flag, mems: memberRefs }, (request) => {
    const event = request.input.video_off ? 'require.off_video' : 'request.open_video';
    notifyEach(request, requireManageable(request, request.input.mems), event);
  }),

  memberRoute(`PUT ${MEETING_PATH}/trun-share`, Rank.coHost, { mems: memberRefs }, (request) => {
    notifyEach(request, requireManageable(request, request.input.mems), 'require.stop_share');
  }),

  memberRoute(`PUT ${MEETING_PATH}/host`, Rank.host, { mem: memberRef }, (request) => {
    for (const { room, member } of requireAdmitted(requireManageable(request, [request.input.mem])))
      makeHost(request.server, room, member);
  }),

  memberRoute(`PUT ${MEETING_PATH}/cohost`, Rank.host, { mem: memberRef, action: flag }, (request) => {
    const role = request.input.action ? Role.coHost : Role.attendee;
    for (const { room, member } of requireAdmitted(requireManageable(request, [request.input.mem]))) {
      if (member.role === Role.host) throw new Refusal(ResultCode.denied, '主持人不能设为主讲人');
      setRole(request.server, room, { member, role });
    }
  }),

  memberRoute(`PUT ${MEETING_PATH}/grab-host`, Rank.attendee, {}, ({ server, meeting, me }) => {
    if (me.userid !== meeting.creator) throw new Refusal(ResultCode.denied, '只有会议创建人可以收回主持人');
    makeHost(server, meeting, me);
  }),

  memberRoute(
    `PUT ${MEETING_PATH}/spotlight`,
    Rank.coHost,
    { is_spotlight: flag, mems: memberRefs },
    (request) => {
      const { is_spotlight, mems } = request.input;
      const before = allMembers(request.server.store, request.meeting).map(
        ({ spotlight_seq }) => spotlight_seq,
      );
      const spotlight_seq = is_spotlight ? Math.max(...before) + 1 : 0;
      const places = requireAdmitted(placesOf(request, mems));
      updateMembers(request.server, 'user.spotlight_changed', places, { is_spotlight, spotlight_seq });
    },
  ),

  memberRoute(
    `PUT ${MEETING_PATH}/participants/handsup`,
    Rank.attendee,
    { is_handsup: flag, handsup_reason: optionalText },
    (request) => {
      const { is_handsup, handsup_reason } = request.input;
      if (request.me.role !== Role.attendee) throw new Refusal(ResultCode.denied, '只有普通参会人可以举手');
      const event = is_handsup ? 'user.handsup' : 'user.handsdown';
      updateMembers(request.server, event, myPlace(request), {
        is_handsup,
        handsup_reason: is_handsup ? handsup_reason : '',
      });
    },
  ),

  memberRoute(`PUT ${MEETING_PATH}/handsdowns`, Rank.coHost, { mems: memberRefs }, (request) => {
    const places = requireManageable(request, request.input.mems);
    updateMembers(request.server, 'user.handsdown', places, { is_handsup: 0, handsup_reason: '' });
  }),

  memberRoute(`PUT ${MEETING_PATH}/handsdown-all`, Rank.coHost, {}, (request) => {
    const places = roomsOf(request.server.store, request.meeting).flatMap((room) =>
      [...room.members.values()].filter(({ is_handsup }) => is_handsup).map((member) => ({ room, member })),
    );
    updateMembers(request.server, 'user.handsdown', places, { is_handsup: 0, handsup_reason: '' });
  }),

  memberRoute(`PUT ${MEETING_PATH}/participants/rename`, Rank.attendee, { username: name }, (request) => {
    const mayRename = request.meeting.settings.is_allow_rename_self || request.me.role !== Role.attendee;
    if (!mayRename) throw new Refusal(ResultCode.denied, '主持人不允许成员自己改名');
    updateMembers(request.server, 'user.name_changed', myPlace(request), {
      username: request.input.username,
    });
  }),

  memberRoute(
    `PUT ${MEETING_PATH}/names`,
    Rank.coHost,
    { mems: v.array(v.object({ memid: text, username: name })) },
    (request) => {
      for (const { memid, username } of request.input.mems) {
        updateMembers(request.server, 'user.name_changed', requireManageable(request, [{ memid }]), {
          username,
        });
      }
    },
  ),

  memberRoute(
    `PUT ${MEETING_PATH}/kickout`,
    Rank.coHost,
    { persistent: flag, mems: memberRefs },
    (request) => {
      const places = requireManageable(request, request.input.mems);
      if (places.some(({ member }) => member === request.me))
        throw new Refusal(ResultCode.denied, '不能移出自己');
      notifyEach(request, places, 'require.kickout');
      for (const { member } of places) {
        if (request.input.persistent)
          mainMeetingOf(request.server.store, request.meeting).banned.add(member.userid);
        removeMember(request.server, member.memid);
      }
    },
  ),

  memberRoute(
    `PUT ${MEETING_PATH}/transfer-room`,
    Rank.coHost,
    { action: v.enum(Transfer), mems: memberRefs },
    (request) => {
      const places = requireManageable(request, request.input.mems);
      if (places.some(({ member }) => member.role === Role.host))
        throw new Refusal(ResultCode.denied, '不能移动主持人');
      const target = request.input.action === Transfer.intoMeeting ? MemType.meeting : MemType.waiting;
      transfer(request, places, target);
    },
  ),

  // a member who shares allows the others to draw on the share, or not
  memberRoute(
    `POST ${MEETING_PATH}/participants/settings_change`,
    Rank.attendee,
    { field: v.literal('is_allow_whiteboard_change'), value: flag },
    ({ server, meeting, me, input: { field, value } }) => {
      if (!me.share_status) throw new Refusal(ResultCode.denied, '您没有在共享');
      me[field] = value;
      broadcastMemberEvent(server, meeting, 'user.setting_changed', {
        memid: me.memid,
        settings: { [field]: value },
      });
    },
  ),

  // viewers send drawings to the sharer, who sends changes back
  memberRoute(
    `POST ${MEETING_PATH}/participants/whiteboard_change`,
    Rank.attendee,
    { target_memid: text, data: text },
    ({ server, meeting, me, input: { target_memid, data } }) => {
      const target = meeting.members.get(target_memid);
      if (!target) throw new Refusal(ResultCode.noSuchMember, '该成员不在会议中');
      if (!mayDraw(me, target, data)) throw new Refusal(ResultCode.denied, '共享人没有开放批注');
      // this message has no number, so an offline client couldn't fetch it later, and the sender has to repeat it
      const session = server.store.presence.get(target_memid)?.session ?? '';
      if (!server.push.reaches(session)) return new Response(null, { status: 503 });
      notify(server, meeting, [target], 'conf.whiteboard_change', { draw_info: data });
      return {};
    },
  ),
];
