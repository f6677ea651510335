import { randomInt, randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { CreateMeetModel, JoinType, type Settings } from '../src/api/records/meeting';
import { Role } from '../src/api/records/member';
import { optionalText, text, whole } from './input';
import { end, enter, hostOf, newMember, now, remove } from './presence';
import { Refusal } from './Refusal';
import { type Call, route } from './router';
import type { Site } from './Site';
import { signToken } from './tokens';
import { type Meeting, type Member, MemType, type User, type World } from './World';

export const defaultSettings: Settings = {
  participant_join_mute_type: 0,
  is_open_participant_video_when_join: 0,
  is_allow_unmute_self: 1,
  is_allow_open_video_self: 1,
  is_mute_all: 0,
  is_allow_join_before_host: 1,
  is_enable_waiting_room: 0,
  share_priviledge_type: 3,
  chat_priviledge_type: 1,
  is_lock: 0,
  local_recording_priviledge_type: 0,
  is_allow_rename_self: 1,
  is_allow_kickout_rejoin: 0,
  cloud_recording_mode: 0,
  is_cloud_recording_audio: 0,
  is_allow_whiteboard_change: 0,
  is_allow_group_meeting: 0,
  is_allow_group_return: 0,
  is_allow_group_select: 0,
  is_allow_group_auto_join: 0,
  water_mark_mode: 0,
  water_mark_alpha: 0,
};

export function newMeeting(creator: User, confid: string, given: Partial<Meeting> = {}): Meeting {
  return {
    uuid: randomUUID(),
    confid,
    theme: `${creator.username}的会议`,
    password: '',
    accid: '-1',
    conf_type: 1,
    schedule_type: 0,
    creator: String(creator.id),
    username: creator.username,
    usertel: creator.utel,
    create_time: now(),
    start_time: now(),
    end_time: now() + 24 * 3600,
    capacity: 1000,
    cloud_recording_status: 0,
    local_recording_num: 0,
    share_text: '',
    conf_seq: 0,
    mem_seq: 0,
    log: [],
    members: new Map(),
    banned: new Set(),
    permanent: false,
    ...given,
    settings: { ...defaultSettings, ...given.settings },
  };
}

/** The meeting as clients read it. */
export const meetingRecord = (meeting: Meeting) => CreateMeetModel.write({ ...meeting, status: 1 });

export const findMeeting = (world: World, id: string) =>
  world.meetings.get(id) ?? [...world.meetings.values()].find(({ confid }) => confid === id);

export function requireMeeting(world: World, id = ''): Meeting {
  const meeting = findMeeting(world, id);
  if (!meeting) throw new Refusal(303001, '会议不存在或已结束');
  return meeting;
}

function freeNumber(world: World): string {
  const confid = String(randomInt(100_000_000, 1_000_000_000));
  return findMeeting(world, confid) ? freeNumber(world) : confid;
}

/** The reply to everybody who enters a meeting or is moved into it. */
export function entryReply(site: Site, meeting: Meeting, member: Member, joinType: JoinType) {
  // Clients turn attendees away on 0, since they cannot see that the host is here already.
  const settings = { ...meeting.settings };
  settings.is_allow_join_before_host ||= 1;
  const { participant_join_mute_type: mute } = settings;
  const muted = member.role !== Role.host && (mute === 1 || (mute === 2 && meeting.members.size > 6));
  return {
    conf: meetingRecord({ ...meeting, settings }),
    mem: member,
    join_param: {
      join_type: member.mem_type === MemType.waiting ? JoinType.waitingRoom : joinType,
      is_audio_off: Number(muted),
      is_video_off: 0,
      zone_url: site.url,
      live_url: '',
    },
  };
}

function checkEntry(meeting: Meeting, user: User, password: string) {
  if (meeting.banned.has(String(user.id))) throw new Refusal(303012, '您已被移出会议，无法再次加入');
  if (meeting.password && !password) throw new Refusal(303009, '请输入会议密码');
  if (meeting.password && meeting.password !== password) throw new Refusal(303010, '会议密码错误');
  if (meeting.creator === String(user.id)) return;
  if (meeting.settings.is_lock) throw new Refusal(303011, '会议已锁定，无法加入');
  if (meeting.members.size >= meeting.capacity) throw new Refusal(303013, '会议人数已满');
  if (!meeting.settings.is_allow_join_before_host && !hostOf(meeting)) {
    throw new Refusal(303003, '主持人未加入会议', [{ conf: meetingRecord(meeting) }]);
  }
}

function admit(
  { site, user, claims, machine }: Call<unknown>,
  meeting: Meeting,
  username: string,
  joinType: JoinType,
) {
  const device = machine || claims.session;
  for (const [memid, presence] of site.world.presence) {
    const before = presence.machine === device && meeting.members.get(memid);
    if (before && before.userid === String(user.id)) remove(site, memid);
  }
  const member = newMember(user, username || user.username);
  const mayWait = meeting.settings.is_enable_waiting_room && meeting.creator !== String(user.id);
  if (mayWait) member.mem_type = MemType.waiting;
  enter(site, meeting, member, { session: claims.session, machine: device, media: false });
  const token = signToken({ user: user.id, session: claims.session, memid: member.memid });
  return { data: [{ ...entryReply(site, meeting, member, joinType), token }] };
}

export const meetingRoutes = [
  route(
    'POST /cc/v1/conferences/join',
    { confid: optionalText, uuid: optionalText, password: optionalText, username: optionalText },
    (call) => {
      const { confid, uuid, password, username } = call.input;
      const meeting = requireMeeting(call.site.world, uuid || confid);
      checkEntry(meeting, call.user, password);
      return admit(call, meeting, username, JoinType.join);
    },
  ),

  route(
    'POST /cc/v1/conferences',
    {
      confid: optionalText,
      theme: optionalText,
      password: optionalText,
      username: optionalText,
      accid: optionalText,
      settings: v.nullish(v.record(v.string(), v.union([v.number(), v.array(v.unknown())])), {}),
    },
    (call) => {
      const { site, user, input } = call;
      const { confid, username, ...given } = input;
      if (confid && findMeeting(site.world, confid)) return { data: [{ confid }] };
      const meeting = newMeeting(user, confid || freeNumber(site.world), {
        ...given,
        theme: given.theme || `${user.username}的会议`,
        settings: given.settings as Settings,
      });
      site.world.meetings.set(meeting.uuid, meeting);
      return admit(call, meeting, username, JoinType.create);
    },
  ),

  ...['join', 'create'].map((way) =>
    route(`POST /zc/v1/${way}-conference`, { memid: text, uuid: text, conf_type: whole }, (call) => {
      const { site, claims, input } = call;
      const meeting = requireMeeting(site.world, input.uuid);
      const member = meeting.members.get(input.memid);
      if (!member || claims.memid !== input.memid) throw new Refusal(303020, '您不在该会议中');
      if (member.mem_type !== MemType.meeting) throw new Refusal(303021, '请等待主持人准入');
      return { data: [{ wss_url: site.sfu.address(meeting.uuid, member.memid) }] };
    }),
  ),

  route('GET /cc/v1/conferences/:uuid', {}, ({ site, params }) => ({
    data: [meetingRecord(requireMeeting(site.world, params.uuid))],
  })),

  route('GET /cc/v1/conferences/:uuid/participants', {}, ({ site, params }) => {
    const { mem_seq, members } = requireMeeting(site.world, params.uuid);
    return { data: [{ mem_seq, memlist: [...members.values()] }] };
  }),

  route('POST /cc/v1/conferences/:uuid/dismiss', { operator: text }, ({ site, claims, params }) => {
    const meeting = requireMeeting(site.world, params.uuid);
    if (!claims.memid || hostOf(meeting)?.memid !== claims.memid)
      throw new Refusal(303403, '只有主持人可以结束会议');
    end(site, meeting);
  }),
];
