import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { JoinType } from '../../src/api/records/meeting';
import { DeviceStatus, MemType, Role, Transfer } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { tell, tellMembers } from '../announce';
import { change, makeHost, noteStay, putInto, remove, setRole, takeFrom } from '../attendance';
import { flag, name, optionalText, text } from '../input';
import { awaitArrival } from '../presence';
import { Refusal } from '../Refusal';
import { entryReply } from '../records';
import {
  inside,
  type MemberCall,
  managed,
  mayDraw,
  memberRoute,
  oneOf,
  placesOf,
  Rank,
  someOf,
} from '../rights';
import { everybodyIn, mainOf, now, type Place, roomsOf, whereIs } from '../rooms';
import type { Member, World } from '../World';

const meeting = '/cc/v1/conferences/:uuid';

const myPlace = ({ site, me }: MemberCall<unknown>): Place[] => [whereIs(site.world, me.memid)!];

/** Tells people what the host wants of them: their own devices then do it, or ask. */
const tellEach = ({ site }: MemberCall<unknown>, places: Place[], event: string) => {
  for (const { room, member } of places) tell(site, room, [member], event);
};

/** Gives somebody who is in no room another memid. */
function renew({ presence }: World, member: Member) {
  const known = presence.get(member.memid);
  known?.giveUp?.();
  presence.delete(member.memid);
  member.memid = randomUUID();
  if (known) presence.set(member.memid, known);
}

/** Moves people between the meeting and its waiting room, which is at the door of the main room. */
function transfer({ site, meeting }: MemberCall<unknown>, places: Place[], mem_type: MemType) {
  const main = mainOf(site.world, meeting);
  const moving = places.filter(({ member }) => member.mem_type !== mem_type);
  const members = moving.map(({ member }) => member);
  if (!members.length) return;
  for (const room of new Set(moving.map((place) => place.room))) {
    takeFrom(
      site,
      room,
      members.filter(({ memid }) => room.members.has(memid)),
    );
  }
  const changes = { mem_type, is_group: 0, is_handsup: 0, is_spotlight: 0, join_time: now() };
  for (const member of members) {
    noteStay(main, member);
    Object.assign(member, changes);
    if (mem_type === MemType.meeting && site.otherwise.has('newMemid')) renew(site.world, member);
  }
  putInto(site, main, members);
  const event = mem_type === MemType.waiting ? 'require.join_waiting_room' : 'require.join_meeting';
  for (const member of members) {
    awaitArrival(site, member);
    tell(site, main, [member], event, entryReply(site, main, member, JoinType.join));
  }
}

export const memberRoutes = [
  memberRoute(`PUT ${meeting}/mute`, Rank.coHost, { mute: flag, mems: someOf }, (call) => {
    const muted = Boolean(call.input.mute);
    const places = managed(call, call.input.mems);
    for (const { room, member } of places) {
      const presence = call.site.world.presence.get(member.memid);
      const isToBeSilent = muted && (member.audio_status === DeviceStatus.on || !presence?.media);
      Object.assign(presence ?? {}, { muted, isToBeSilent });
      if (isToBeSilent) call.site.sfu.silence(room.uuid, member.memid);
    }
    tellEach(call, places, muted ? 'require.mute' : 'request.unmute');
  }),

  memberRoute(`PUT ${meeting}/video`, Rank.coHost, { video_off: flag, mems: someOf }, (call) => {
    const event = call.input.video_off ? 'require.off_video' : 'request.open_video';
    tellEach(call, managed(call, call.input.mems), event);
  }),

  memberRoute(`PUT ${meeting}/trun-share`, Rank.coHost, { mems: someOf }, (call) => {
    tellEach(call, managed(call, call.input.mems), 'require.stop_share');
  }),

  memberRoute(`PUT ${meeting}/host`, Rank.host, { mem: oneOf }, (call) => {
    for (const { room, member } of inside(managed(call, [call.input.mem]))) makeHost(call.site, room, member);
  }),

  memberRoute(`PUT ${meeting}/cohost`, Rank.host, { mem: oneOf, action: flag }, (call) => {
    const role = call.input.action ? Role.coHost : Role.attendee;
    for (const { room, member } of inside(managed(call, [call.input.mem]))) {
      if (member.role === Role.host) throw new Refusal(ResultCode.denied, '主持人不能设为主讲人');
      setRole(call.site, room, { member, role });
    }
  }),

  memberRoute(`PUT ${meeting}/grab-host`, Rank.attendee, {}, ({ site, meeting, me }) => {
    if (me.userid !== meeting.creator) throw new Refusal(ResultCode.denied, '只有会议创建人可以收回主持人');
    makeHost(site, meeting, me);
  }),

  memberRoute(`PUT ${meeting}/spotlight`, Rank.coHost, { is_spotlight: flag, mems: someOf }, (call) => {
    const { is_spotlight, mems } = call.input;
    const before = everybodyIn(call.site.world, call.meeting).map(({ spotlight_seq }) => spotlight_seq);
    const spotlight_seq = is_spotlight ? Math.max(...before) + 1 : 0;
    const places = inside(placesOf(call, mems));
    change(call.site, 'user.spotlight_changed', places, { is_spotlight, spotlight_seq });
  }),

  memberRoute(
    `PUT ${meeting}/participants/handsup`,
    Rank.attendee,
    { is_handsup: flag, handsup_reason: optionalText },
    (call) => {
      const { is_handsup, handsup_reason } = call.input;
      if (call.me.role !== Role.attendee) throw new Refusal(ResultCode.denied, '只有普通参会人可以举手');
      const event = is_handsup ? 'user.handsup' : 'user.handsdown';
      change(call.site, event, myPlace(call), {
        is_handsup,
        handsup_reason: is_handsup ? handsup_reason : '',
      });
    },
  ),

  memberRoute(`PUT ${meeting}/handsdowns`, Rank.coHost, { mems: someOf }, (call) => {
    const places = managed(call, call.input.mems);
    change(call.site, 'user.handsdown', places, { is_handsup: 0, handsup_reason: '' });
  }),

  memberRoute(`PUT ${meeting}/handsdown-all`, Rank.coHost, {}, (call) => {
    const places = roomsOf(call.site.world, call.meeting).flatMap((room) =>
      [...room.members.values()].filter(({ is_handsup }) => is_handsup).map((member) => ({ room, member })),
    );
    change(call.site, 'user.handsdown', places, { is_handsup: 0, handsup_reason: '' });
  }),

  memberRoute(`PUT ${meeting}/participants/rename`, Rank.attendee, { username: name }, (call) => {
    const mayRename = call.meeting.settings.is_allow_rename_self || call.me.role !== Role.attendee;
    if (!mayRename) throw new Refusal(ResultCode.denied, '主持人不允许成员自己改名');
    change(call.site, 'user.name_changed', myPlace(call), { username: call.input.username });
  }),

  memberRoute(
    `PUT ${meeting}/names`,
    Rank.coHost,
    { mems: v.array(v.object({ memid: text, username: name })) },
    (call) => {
      for (const { memid, username } of call.input.mems) {
        change(call.site, 'user.name_changed', managed(call, [{ memid }]), { username });
      }
    },
  ),

  memberRoute(`PUT ${meeting}/kickout`, Rank.coHost, { persistent: flag, mems: someOf }, (call) => {
    const places = managed(call, call.input.mems);
    if (places.some(({ member }) => member === call.me)) throw new Refusal(ResultCode.denied, '不能移出自己');
    tellEach(call, places, 'require.kickout');
    for (const { member } of places) {
      if (call.input.persistent) mainOf(call.site.world, call.meeting).banned.add(member.userid);
      remove(call.site, member.memid);
    }
  }),

  memberRoute(
    `PUT ${meeting}/transfer-room`,
    Rank.coHost,
    { action: v.enum(Transfer), mems: someOf },
    (call) => {
      const places = managed(call, call.input.mems);
      if (places.some(({ member }) => member.role === Role.host))
        throw new Refusal(ResultCode.denied, '不能移动主持人');
      const target = call.input.action === Transfer.intoMeeting ? MemType.meeting : MemType.waiting;
      transfer(call, places, target);
    },
  ),

  // The one who shares lets others draw on it, or not.
  memberRoute(
    `POST ${meeting}/participants/settings_change`,
    Rank.attendee,
    { field: v.literal('is_allow_whiteboard_change'), value: flag },
    ({ site, meeting, me, input: { field, value } }) => {
      if (!me.share_status) throw new Refusal(ResultCode.denied, '您没有在共享');
      me[field] = value;
      tellMembers(site, meeting, 'user.setting_changed', { memid: me.memid, settings: { [field]: value } });
    },
  ),

  // Viewers draw on a share, and its owner answers those who drew.
  memberRoute(
    `POST ${meeting}/participants/whiteboard_change`,
    Rank.attendee,
    { target_memid: text, data: text },
    ({ site, meeting, me, input: { target_memid, data } }) => {
      const target = meeting.members.get(target_memid);
      if (!target) throw new Refusal(ResultCode.noSuchMember, '该成员不在会议中');
      if (!mayDraw(me, target, data)) throw new Refusal(ResultCode.denied, '共享人没有开放批注');
      // Nobody could ask for it later, so the sender keeps it.
      const session = site.world.presence.get(target_memid)?.session ?? '';
      if (!site.push.reaches(session)) return new Response(null, { status: 503 });
      tell(site, meeting, [target], 'conf.whiteboard_change', { draw_info: data });
      return {};
    },
  ),
];
