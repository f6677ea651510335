import * as v from 'valibot';
import { Settings } from '../../src/api/records/meeting';
import { MemType } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { admit, admitToRoom, checkEntry } from '../admission';
import { account, filter, integer, optionalName, optionalText, recordOf, text } from '../input';
import { Refusal } from '../Refusal';
import { meetingRecord, recordForNonMembers } from '../records';
import { memberOf, memberRoute, Rank, requireOwnNumber } from '../rights';
import {
  findMeeting,
  findPlace,
  freeNumber,
  hasTakenPart,
  listedMembers,
  mainMeetingOf,
  newMeeting,
  requireMeeting,
} from '../rooms';
import { route } from '../router';
import { findAnyMeeting } from '../scheduled';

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
    (request) => {
      const { confid, uuid, memid, password, username } = request.input;
      const { store } = request.server;
      const meeting = findAnyMeeting(store, uuid || confid);
      if (!meeting) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
      const isMine = store.presence.get(memid)?.session === request.claims.session;
      const place = isMine ? findPlace(store, memid) : undefined;
      if (uuid && place && mainMeetingOf(store, place.room) === mainMeetingOf(store, meeting))
        return admitToRoom(request, place, meeting);
      // this member has left, so the request is late, and must not replace the member that the user is now
      if (memid) throw new Refusal(ResultCode.denied, '您不在该会议中');
      if (mainMeetingOf(store, meeting) !== meeting)
        throw new Refusal(ResultCode.otherGroup, '请先加入主会场');
      checkEntry(request, meeting, password);
      return admit(request, meeting, username);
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
    (request) => {
      const { server, user, input } = request;
      const { confid, username, theme, ...given } = input;
      requireOwnNumber(server.store, user, confid);
      if (confid && findMeeting(server.store, confid)) return { data: [{ confid }] };
      const meeting = newMeeting(user, confid || freeNumber(server.store), {
        ...given,
        theme: theme || `${user.username}的会议`,
      });
      return admit(request, meeting, username);
    },
  ),

  ...['join', 'create'].map((way) =>
    memberRoute(
      `POST /zc/v1/${way}-conference`,
      Rank.attendee,
      { memid: text, uuid: text, conf_type: integer },
      ({ server, me, meeting }) => {
        if (!meeting.members.has(me.memid)) throw new Refusal(ResultCode.otherGroup, '您在另一个讨论组中');
        const { pathname } = new URL(server.sfu.address(meeting.uuid, me.memid));
        return { data: [{ wss_url: server.url.replace(/^http/, 'ws') + pathname }] };
      },
    ),
  ),

  // every user can request a meeting, but only members get its password
  route('GET /cc/v1/conferences/:uuid', {}, (request) => {
    const meeting = findAnyMeeting(request.server.store, request.params.uuid ?? '');
    if (!meeting) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
    const mayReadPassword = meeting.creator === String(request.user.id) || memberOf(request, meeting);
    return { data: [(mayReadPassword ? meetingRecord : recordForNonMembers)(request.server, meeting)] };
  }),

  // the running meetings that are open to all, or that the user has created or joined before
  route('GET /cc/v1/conferences/participants/runing-conf', {}, ({ server, user }) => ({
    data: [...server.store.meetings.values()]
      .filter((meeting) => mainMeetingOf(server.store, meeting) === meeting)
      .filter((meeting) => (meeting.restartWith && !meeting.password) || hasTakenPart(meeting, user))
      .map((meeting) => meetingRecord(server, meeting)),
  })),

  memberRoute('GET /cc/v1/conferences/:uuid/participants', Rank.waiting, {}, ({ server, meeting, me }) => {
    const { variants, store } = server;
    const isWaiting = me.mem_type === MemType.waiting;
    const hasReported = store.presence.get(me.memid)?.reportedType === MemType.waiting;
    const isListed = !variants.has('unlistedWaiting') && (hasReported || !variants.has('lateWaiting'));
    if (isWaiting && isListed && variants.has('newMemid'))
      throw new Refusal(ResultCode.denied, '请等待主持人准入');
    const everybody = listedMembers(store, meeting);
    const memlist = isWaiting ? everybody.filter((one) => isListed && one === me) : everybody;
    return { data: [{ mem_seq: meeting.mem_seq, memlist }] };
  }),

  // the push messages after the number that the client has
  route('GET /cc/v1/msg', { filter, sort: v.picklist(['content.seq', 'content.mem_seq']) }, (request) => {
    const { filter: wanted, sort } = request.input;
    const key = sort === 'content.seq' ? 'seq' : 'mem_seq';
    const meeting = requireMeeting(request.server.store, String(wanted.conf));
    const here = meeting.members.get(memberOf(request, meeting)?.memid ?? '');
    if (here?.mem_type !== MemType.meeting) throw new Refusal(ResultCode.denied, '您不在该会议中');
    const missed = meeting.log.filter((message) => (message[key] ?? 0) > Number(wanted[sort]));
    return { data: missed.map((content) => ({ content })) };
  }),
];
