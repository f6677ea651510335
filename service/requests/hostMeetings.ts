import * as v from 'valibot';
import { MeetingDataModel } from '../../src/api/records/hostMeeting';
import { TemplateModel } from '../../src/api/records/template';
import { ResultCode } from '../../src/api/resultCodes';
import { filter, optionalText, text } from '../input';
import { Refusal } from '../Refusal';
import { type Call, route } from '../router';
import type { HostMeeting } from '../World';

function requireHostMeeting({ site }: Call<unknown>, id: unknown): HostMeeting {
  const found = site.world.hostMeetings.find(({ record }) => record.confid === id || record.liveseqid === id);
  if (!found) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
  return found;
}

const isCreator = ({ user }: Call<unknown>, { record }: HostMeeting) => record.createuid === String(user.id);

function requireCreator(call: Call<unknown>, id: string): HostMeeting {
  const meeting = requireHostMeeting(call, id);
  if (!isCreator(call, meeting)) throw new Refusal(ResultCode.denied, '只有主持人可以操作');
  return meeting;
}

/** Nobody speaks with the member id of somebody else. */
function requireOwnId({ user }: Call<unknown>, { owners }: HostMeeting, memid: string) {
  if (!owners.has(memid)) owners.set(memid, user.id);
  if (owners.get(memid) !== user.id) throw new Refusal(ResultCode.denied, '无权以他人身份操作');
}

const groupChange = v.object({
  type: v.picklist(['add', 'del']),
  object: v.literal('user'),
  gid: text,
  uid: v.array(text),
});

/** Meetings that the host application runs on an engine of its own. */
export const hostMeetingRoutes = [
  route('GET /mtc/v1/conferences', { filter }, ({ site, input }) => ({
    data: site.world.hostMeetings
      .filter(({ record }) => record.confid === input.filter.confid)
      .map(({ record }) => MeetingDataModel.write(record)),
  })),

  route('GET /mtc/v1/confgroupinfo', { confid: text }, (call) => {
    const { groups } = requireHostMeeting(call, call.input.confid);
    return { data: groups ? [TemplateModel.write(groups)] : [] };
  }),

  route('PUT /mtc/v1/updateconfgroupinfo', { confid: text, groupinfo: v.array(groupChange) }, (call) => {
    const meeting = requireHostMeeting(call, call.input.confid);
    const { groups } = meeting;
    for (const { type, gid, uid } of call.input.groupinfo) {
      if (!isCreator(call, meeting)) {
        if (groups?.isallowfreejoingroup !== '1')
          throw new Refusal(ResultCode.denied, '主持人不允许自行选择讨论组');
        for (const memid of uid) requireOwnId(call, meeting, memid);
      }
      const group = groups?.groupinfo?.find((one) => one.gid === gid);
      if (!group) throw new Refusal(ResultCode.noSuchGroup, '讨论组不存在');
      const others = (group.uid ?? []).filter((id) => !uid.includes(id));
      group.uid = type === 'add' ? [...others, ...uid] : others;
    }
  }),

  // The answer stands beside `result` and `msg`, not in `data`.
  route(
    'PUT /mtc/v1/memberincomings',
    { confid: text, islisten: optionalText, isoffvideodevice: optionalText },
    (call) => {
      const { record, owners } = requireHostMeeting(call, call.input.confid);
      const memid = `m${call.user.id}`;
      owners.set(memid, call.user.id); // whoever has named it before
      return {
        confid: record.confid,
        userid: String(call.user.id),
        memid,
        memtype: '1',
        memlist: [{ memid, usertel: call.user.utel, pullurl: '', imagename: '' }],
        conftype: record.conftype,
        joinmute: '0',
        unmute: '1',
        zoomkey: 'local-engine',
      };
    },
  ),

  route('PUT /mtc/v1/confmasters', { confid: text, memid: text }, (call) => {
    requireCreator(call, call.input.confid).record.masteruid = call.input.memid;
  }),

  route('PUT /mtc/v2/zoomconfstartednotifys', {}, () => {}),
];

const viewer = { confid: text, memid: text };

/** Changes what is known of one viewer; `hand` is up or not. */
const viewerRoute = (path: string, change: (audience: Map<string, boolean>, memid: string) => void) =>
  route(`PUT /mta/v1/${path}`, viewer, (call) => {
    const { confid, memid } = call.input;
    const meeting = requireHostMeeting(call, confid);
    requireOwnId(call, meeting, memid);
    change(meeting.audience, memid);
  });

function requireViewer(audience: Map<string, boolean>, memid: string) {
  if (!audience.has(memid)) throw new Refusal(ResultCode.noSuchMember, '您不在该研讨会中');
}

const hand = (up: boolean) => (audience: Map<string, boolean>, memid: string) => {
  requireViewer(audience, memid);
  audience.set(memid, up);
};

/** The audience of their webinars. */
export const webinarRoutes = [
  viewerRoute('liveservermemberincomings', (audience, memid) => audience.set(memid, false)),
  viewerRoute('liveservermemberleaves', (audience, memid) => audience.delete(memid)),
  viewerRoute('livememberhealthcheck', requireViewer),
  viewerRoute('handsup', hand(true)),
  viewerRoute('handsdown', hand(false)),

  route('PUT /mta/v1/handsdownall', { confid: text }, (call) => {
    const { audience } = requireCreator(call, call.input.confid);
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
    (call) => {
      const { tomeetingid, frommemid } = call.input;
      requireOwnId(call, requireHostMeeting(call, tomeetingid), frommemid);
    },
  ),
];
