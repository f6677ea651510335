import { AppConfig } from '../core/AppConfig';
import { systemInfoModel } from '../core/SystemTool';
import { userDefault } from '../core/UserDefault';
import { operation, rawOperation } from './operation';
import { AddMemberModel, JoinMeetingNativeModel, MeetingDataModel, Meminfo } from './records/hostMeeting';
import { listOf } from './records/record';
import { TemplateModel } from './records/template';
import { allItems, type Envelope } from './reply';
import { get, put } from './transport';

export const isWebinar = ({ confidtype }: MeetingDataModel) => confidtype === '2';
export const meetingNumberOf = (meeting: MeetingDataModel) =>
  isWebinar(meeting) ? meeting.liveseqid : meeting.confid;

/** Finds the meeting with this number. The list is empty if it doesn't exist or has ended. */
export const getMeetingInfo = operation(
  (confid: string) => get('/mtc/v1/conferences', { filter: JSON.stringify({ and: [{ confid }] }) }),
  { read: allItems(MeetingDataModel) },
);

/** Loads the breakout groups of a meeting. */
export const getAllGroupInfoInMeeting = operation(
  (confid: string) => get('/mtc/v1/confgroupinfo', { confid, gtype: '1' }),
  { read: (reply): TemplateModel | undefined => allItems(TemplateModel)(reply)[0] },
);

interface GroupMembers {
  confid: string;
  gid: string;
  uid: string[];
}

const changeGroup = (type: 'add' | 'del', { confid, gid, uid }: GroupMembers, gtype = '1') =>
  put('/mtc/v1/updateconfgroupinfo', {
    confid,
    groupinfo: [{ type, object: 'user', gid, uid }],
    gtype,
  });

export const groupDeleteUserInMeeting = operation((member: GroupMembers) => changeGroup('del', member));

export const meetingMemberJoinGroup = operation(({ isLive, ...member }: GroupMembers & { isLive: boolean }) =>
  changeGroup('add', member, isLive ? '2' : '1'),
);

export const changeHost = rawOperation((member: { confid: string; memid: string }) =>
  put('/mtc/v1/confmasters', member),
);

/** Reports that the host app has started a meeting. */
export const zoomConfStarted = operation((started: { [key: string]: unknown }) =>
  put('/mtc/v2/zoomconfstartednotifys', started),
);

export interface HostAppJoin {
  meeting: MeetingDataModel;
  muted: boolean;
  cameraOff: boolean;
  /** By default the user's own name. */
  username?: string;
}

/** In this response, the fields are beside `result` instead of in `data`. */
function readEntry(reply: Envelope): JoinMeetingNativeModel {
  const entry = JoinMeetingNativeModel.read(reply);
  if (entry.memtype !== '2') return entry;
  return { ...entry, memid: listOf(Meminfo).read(entry.memlist)[0]?.memid ?? '' };
}

/** Joins a meeting that runs in the host app. */
export const memberIncoming = operation(
  ({ meeting, muted, cameraOff, username }: HostAppJoin) =>
    put(
      '/mtc/v1/memberincomings',
      AddMemberModel.write({
        confid: meetingNumberOf(meeting),
        isoffvideodevice: cameraOff ? '0' : '1',
        memlist: [{ username, userid: userDefault.userid.value, usertel: userDefault.userTel.value }],
        islisten: muted ? '0' : '1',
        appversion: `${systemInfoModel.value?.cmodel ?? ''} V${AppConfig.version}`,
      }),
    ),
  { read: readEntry },
);
