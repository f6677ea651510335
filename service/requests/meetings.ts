import * as v from 'valibot';
import { Settings } from '../../src/api/records/meeting';
import { MemType } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { admit, checkEntry, moveOn } from '../admission';
import { account, filter, optionalName, optionalText, recordOf, text, whole } from '../input';
import { findAnyMeeting } from '../planned';
import { Refusal } from '../Refusal';
import { meetingRecord, recordForOutsiders } from '../records';
import { memberOf, memberRoute, Rank, requireOwnNumber } from '../rights';
import { findMeeting, freeNumber, mainOf, newMeeting, requireMeeting, tookPart, whereIs } from '../rooms';
import { route } from '../router';

export const meetingRoutes = [
  route(
    'POST /cc/v1/conferences/join',
    {
      confid: optionalText,
      uuid: optionalText,
      memid: optionalText,
      password: optionalText,
      username: optionalName,
    },
    (call) => {
      const { confid, uuid, memid, password, username } = call.input;
      const { world } = call.site;
      const meeting = findAnyMeeting(world, uuid || confid);
      if (!meeting) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
      const isMine = world.presence.get(memid)?.session === call.claims.session;
      const place = isMine ? whereIs(world, memid) : undefined;
      if (uuid && place && mainOf(world, place.room) === mainOf(world, meeting))
        return moveOn(call, place, meeting);
      // late, it would put somebody new in place of whom they are by now
      if (memid) throw new Refusal(ResultCode.denied, '您不在该会议中');
      if (mainOf(world, meeting) !== meeting) throw new Refusal(ResultCode.otherGroup, '请先加入主会场');
      checkEntry(call, meeting, password);
      return admit(call, meeting, username);
    },
  ),

  route(
    'POST /cc/v1/conferences',
    {
      confid: optionalText,
      theme: optionalName,
      password: optionalText,
      live_password: optionalText,
      username: optionalName,
      accid: account,
      settings: v.optional(recordOf(Settings)),
    },
    (call) => {
      const { site, user, input } = call;
      const { confid, username, theme, ...given } = input;
      requireOwnNumber(site.world, user, confid);
      if (confid && findMeeting(site.world, confid)) return { data: [{ confid }] };
      const meeting = newMeeting(user, confid || freeNumber(site.world), {
        ...given,
        theme: theme || `${user.username}的会议`,
      });
      return admit(call, meeting, username);
    },
  ),

  ...['join', 'create'].map((way) =>
    memberRoute(
      `POST /zc/v1/${way}-conference`,
      Rank.attendee,
      { memid: text, uuid: text, conf_type: whole },
      ({ site, me, meeting }) => {
        if (!meeting.members.has(me.memid)) throw new Refusal(ResultCode.otherGroup, '您在另一个讨论组中');
        return { data: [{ wss_url: site.sfu.address(meeting.uuid, me.memid) }] };
      },
    ),
  ),

  // Whoever has the number may look the meeting up; only those inside learn its password.
  route('GET /cc/v1/conferences/:uuid', {}, (call) => {
    const meeting = findAnyMeeting(call.site.world, call.params.uuid ?? '');
    if (!meeting) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
    const knows = meeting.creator === String(call.user.id) || memberOf(call, meeting);
    return { data: [(knows ? meetingRecord : recordForOutsiders)(call.site, meeting)] };
  }),

  // What runs for somebody: open to all, made by them, or entered before.
  route('GET /cc/v1/conferences/participants/runing-conf', {}, ({ site, user }) => ({
    data: [...site.world.meetings.values()]
      .filter((meeting) => mainOf(site.world, meeting) === meeting)
      .filter((meeting) => (meeting.again && !meeting.password) || tookPart(meeting, user))
      .map((meeting) => meetingRecord(site, meeting)),
  })),

  memberRoute('GET /cc/v1/conferences/:uuid/participants', Rank.waiting, {}, ({ site, meeting, me }) => {
    const { mem_seq, members } = meeting;
    const { otherwise, world } = site;
    const isWaiting = me.mem_type === MemType.waiting;
    const isListed = !otherwise.has('unlistedWaiting');
    if (isWaiting && isListed && otherwise.has('newMemid'))
      throw new Refusal(ResultCode.denied, '请等待主持人准入');
    const everybody = [...members.values()].filter(({ memid }) => !world.presence.get(memid)?.isOut);
    const memlist = isWaiting ? everybody.filter((one) => isListed && one === me) : everybody;
    return { data: [{ mem_seq, memlist }] };
  }),

  // The numbered push messages after one that somebody has.
  route('GET /cc/v1/msg', { filter, sort: v.picklist(['content.seq', 'content.mem_seq']) }, (call) => {
    const { filter: wanted, sort } = call.input;
    const key = sort === 'content.seq' ? 'seq' : 'mem_seq';
    const meeting = requireMeeting(call.site.world, String(wanted.conf));
    const here = meeting.members.get(memberOf(call, meeting)?.memid ?? '');
    if (here?.mem_type !== MemType.meeting) throw new Refusal(ResultCode.denied, '您不在该会议中');
    const missed = meeting.log.filter((message) => (message[key] ?? 0) > Number(wanted[sort]));
    return { data: missed.map((content) => ({ content })) };
  }),
];
