/*
 * Keeps the records of meetings whose media the host app handles itself, and of webinar audiences.
 * Handlers look up the stored meeting, check the caller's right and then change the object in
 * place, so no step is needed to save it. Rights rest on two things: `createuid` marks the
 * creator, and the map `owners` ties each `memid` to a user. The map `audience` has an entry for
 * each viewer, whose value tells whether the hand is raised.
 */
import * as v from 'valibot';
import { MeetingDataModel } from '../../src/api/records/hostMeeting';
import { TemplateModel } from '../../src/api/records/template';
import { ResultCode } from '../../src/api/resultCodes';
import { filter, optionalText, text } from '../input';
import { Refusal } from '../Refusal';
import { type ApiRequest, route } from '../router';
import type { HostMeeting } from '../Store';

/**
 * Accepts either of two ids, so that meeting routes and webinar routes can share the search. The
 * result is the stored object itself.
 */
function requireHostMeeting({ server }: ApiRequest<unknown>, id: unknown): HostMeeting {
  const found = server.store.hostMeetings.find(
    ({ record }) => record.confid === id || record.liveseqid === id,
  );
  if (!found) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
  return found;
}

const isCreator = ({ user }: ApiRequest<unknown>, { record }: HostMeeting) =>
  record.createuid === String(user.id);

/**
 * The search comes first, so an unknown id is reported as a missing meeting and not as a lack of
 * rights.
 */
function requireCreator(request: ApiRequest<unknown>, id: string): HostMeeting {
  const meeting = requireHostMeeting(request, id);
  if (!isCreator(request, meeting)) throw new Refusal(ResultCode.denied, '只有主持人可以操作');
  return meeting;
}

/** Throws if the `memid` belongs to another user. The first user who sends a `memid` owns it. */
function requireOwnId({ user }: ApiRequest<unknown>, { owners }: HostMeeting, memid: string) {
  // This check also writes: a new `memid` is registered for the caller and then passes the
  // comparison below. If user 1 sends 'a' first, a later 'a' from user 2 is refused.
  if (!owners.has(memid)) owners.set(memid, user.id);
  if (owners.get(memid) !== user.id) throw new Refusal(ResultCode.denied, '无权以他人身份操作');
}

const groupChange = v.object({
  type: v.picklist(['add', 'del']),
  object: v.literal('user'),
  gid: text,
  uid: v.array(text),
});

/** Routes for meetings that the host app runs with its own media engine. */
export const hostMeetingRoutes = [
  route('GET /mtc/v1/conferences', { filter }, ({ server, input }) => ({
    data: server.store.hostMeetings
      .filter(({ record }) => record.confid === input.filter.confid)
      .map(({ record }) => MeetingDataModel.write(record)),
  })),

  route('GET /mtc/v1/confgroupinfo', { confid: text }, (request) => {
    const { groups } = requireHostMeeting(request, request.input.confid);
    // A meeting without groups answers with an empty list.
    return { data: groups ? [TemplateModel.write(groups)] : [] };
  }),

  route('PUT /mtc/v1/updateconfgroupinfo', { confid: text, groupinfo: v.array(groupChange) }, (request) => {
    const meeting = requireHostMeeting(request, request.input.confid);
    const { groups } = meeting;
    // The changes are applied in order, so a later one sees the result of those before it.
    for (const { type, gid, uid } of request.input.groupinfo) {
      // The creator may move anybody. Others need the permission for free choice, and each id they
      // send has to be their own.
      if (!isCreator(request, meeting)) {
        if (groups?.isallowfreejoingroup !== '1')
          throw new Refusal(ResultCode.denied, '主持人不允许自行选择讨论组');
        for (const memid of uid) requireOwnId(request, meeting, memid);
      }
      const group = groups?.groupinfo?.find((one) => one.gid === gid);
      if (!group) throw new Refusal(ResultCode.noSuchGroup, '讨论组不存在');
      // Removing the ids first keeps an addition from creating duplicates: `[a, b]` plus `[b, c]`
      // becomes `[a, b, c]`, and deleting `[b]` leaves `[a]`. Other groups aren't touched, so a
      // move takes a 'del' and an 'add'.
      const others = (group.uid ?? []).filter((id) => !uid.includes(id));
      group.uid = type === 'add' ? [...others, ...uid] : others;
    }
  }),

  // in contrast to other responses, the fields aren't in `data`, but beside `result` and `msg`
  route(
    'PUT /mtc/v1/memberincomings',
    { confid: text, islisten: optionalText, isoffvideodevice: optionalText },
    (request) => {
      const { record, owners } = requireHostMeeting(request, request.input.confid);
      // Derived from the user id, so user 7 is 'm7' on every call and keeps the same identity
      // after joining again.
      const memid = `m${request.user.id}`;
      // Registers the id at once, so that later requests with it pass `requireOwnId`.
      owners.set(memid, request.user.id);
      return {
        confid: record.confid,
        userid: String(request.user.id),
        memid,
        memtype: '1',
        memlist: [{ memid, usertel: request.user.utel, pullurl: '', imagename: '' }],
        conftype: record.conftype,
        joinmute: '0',
        unmute: '1',
        zoomkey: 'local-engine',
      };
    },
  ),

  route('PUT /mtc/v1/confmasters', { confid: text, memid: text }, (request) => {
    // Hands over `masteruid` alone. `createuid` stays, so the creator keeps the right to call this
    // again.
    requireCreator(request, request.input.confid).record.masteruid = request.input.memid;
  }),

  route('PUT /mtc/v2/zoomconfstartednotifys', {}, () => {}),
];

const viewerFields = { confid: text, memid: text };

/** Defines a route that changes one viewer of a webinar. */
const viewerRoute = (path: string, change: (audience: Map<string, boolean>, memid: string) => void) =>
  route(`PUT /mta/v1/${path}`, viewerFields, (request) => {
    const { confid, memid } = request.input;
    const meeting = requireHostMeeting(request, confid);
    requireOwnId(request, meeting, memid);
    change(meeting.audience, memid);
  });

/**
 * Also serves as the whole health check: the request succeeds as long as the viewer is still
 * listed.
 */
function requireViewer(audience: Map<string, boolean>, memid: string) {
  if (!audience.has(memid)) throw new Refusal(ResultCode.noSuchMember, '您不在该研讨会中');
}

const setHand = (up: boolean) => (audience: Map<string, boolean>, memid: string) => {
  // Has to come before `set`, which would otherwise add an unknown id as a new viewer.
  requireViewer(audience, memid);
  audience.set(memid, up);
};

/** Routes for the viewers of webinars. */
export const webinarRoutes = [
  viewerRoute('liveservermemberincomings', (audience, memid) => audience.set(memid, false)),
  viewerRoute('liveservermemberleaves', (audience, memid) => audience.delete(memid)),
  viewerRoute('livememberhealthcheck', requireViewer),
  viewerRoute('handsup', setHand(true)),
  viewerRoute('handsdown', setHand(false)),

  route('PUT /mta/v1/handsdownall', { confid: text }, (request) => {
    const { audience } = requireCreator(request, request.input.confid);
    // Overwrites the values of existing keys, so the audience itself stays the same and the
    // iteration isn't disturbed.
    for (const memid of audience.keys()) audience.set(memid, false);
  }),

  route(
    'POST /mta/v1/livechat',
    {
      content: v.pipe(text, v.minLength(1)),
      tomeetingid: text,
      frommemid: text,
      type: v.picklist(['3380', '3381']),
    },
    (request) => {
      const { tomeetingid, frommemid } = request.input;
      // The sender's id is checked as in the viewer routes, but the sender needn't be in the
      // audience, so the creator can write too.
      requireOwnId(request, requireHostMeeting(request, tomeetingid), frommemid);
    },
  ),
];
