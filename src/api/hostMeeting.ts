import { AppConfig } from '../core/AppConfig';
import { keepInHistory } from '../core/localLists';
import { failed, ok } from '../core/result';
import { systemInfoModel } from '../core/SystemTool';
import { userDefault } from '../core/UserDefault';
import { application } from '../host/channels';
import { NO_HOST_ROOM } from './failures';
import { type Envelope, type Outcome, operation, rawOperation, rows } from './operation';
import { AddMemberModel, JoinMeetingNativeModel, MeetingDataModel, Meminfo } from './records/hostMeeting';
import { listOf } from './records/record';
import { TemplateModel, type TGroupinfo } from './records/template';
import { get, put } from './transport';

/** What is kept of the meeting that the host application runs. */
export const hostMeeting = {
  /** The breakout group that the user belongs to, or goes into on entering. */
  cachedGroupId: '',
};

const isWebinar = ({ confidtype }: MeetingDataModel) => confidtype === '2';
const numberOf = (meeting: MeetingDataModel) => (isWebinar(meeting) ? meeting.liveseqid : meeting.confid);

/** The meetings of a number: one, or none when it has ended or never was. */
export const getMeetingInfo = operation(
  (confid: string) => get('/mtc/v1/conferences', { filter: JSON.stringify({ and: [{ confid }] }) }),
  { read: rows(MeetingDataModel) },
);

/** The breakout groups of a meeting, if it has some. */
export const getAllGroupInfoInMeeting = operation(
  (confid: string) => get('/mtc/v1/confgroupinfo', { confid, gtype: '1' }),
  { read: (reply): TemplateModel | undefined => rows(TemplateModel)(reply)[0] },
);

interface InGroup {
  confid: string;
  gid: string;
  uid: string[];
}

const changeGroup = (type: 'add' | 'del', { confid, gid, uid }: InGroup, gtype = '1') =>
  put('/mtc/v1/updateconfgroupinfo', {
    confid,
    groupinfo: [{ type, object: 'user', gid, uid }],
    gtype,
  });

export const groupDeleteUserInMeeting = operation((member: InGroup) => changeGroup('del', member));

export const meetingMemberJoinGroup = operation(({ isLive, ...member }: InGroup & { isLive: boolean }) =>
  changeGroup('add', member, isLive ? '2' : '1'),
);

export const changeHost = rawOperation((member: { confid: string; memid: string }) =>
  put('/mtc/v1/confmasters', member),
);

/** Reports that the host application has started a meeting. */
export const zoomConfStarted = operation((started: { [key: string]: unknown }) =>
  put('/mtc/v2/zoomconfstartednotifys', started),
);

export interface Entry {
  meeting: MeetingDataModel;
  muted: boolean;
  cameraOff: boolean;
  /** The stored name unless given. */
  username?: string;
}

/** The fields stand beside the reply's code, not in its data. */
function readEntry(reply: Envelope): JoinMeetingNativeModel {
  const entry = JoinMeetingNativeModel.read(reply);
  if (entry.memtype !== '2') return entry;
  return { ...entry, memid: listOf(Meminfo).read(entry.memlist)[0]?.memid ?? '' };
}

const enter = operation(
  ({ meeting, muted, cameraOff, username }: Entry) =>
    put(
      '/mtc/v1/memberincomings',
      AddMemberModel.write({
        confid: numberOf(meeting),
        isoffvideodevice: cameraOff ? '0' : '1',
        memlist: [{ username, userid: userDefault.userid.value, usertel: userDefault.userTel.value }],
        islisten: muted ? '0' : '1',
        appversion: `${systemInfoModel.value?.cmodel ?? ''} V${AppConfig.version}`,
      }),
    ),
  { read: readEntry },
);

/** Enters a meeting and hands it to the host application, which runs it in its own screen. */
export async function joinMeeting(entry: Entry): Promise<Outcome<JoinMeetingNativeModel>> {
  const { meeting, muted, cameraOff, username = userDefault.userName.value } = entry;
  const entered = await enter({ ...entry, username });
  if (!entered.ok) return entered;
  const joined: JoinMeetingNativeModel = {
    ...entered.value,
    username,
    theme: meeting.theme ?? '',
    seqid: meeting.seqid,
    liveseqid: meeting.liveseqid,
    livepassword: meeting.livepassword,
    meetingpwd: meeting.password,
    starttime: meeting.starttime,
    isgroup: meeting.isgroup,
    ischat: meeting.ischat,
    isallowfreejoingroup: meeting.isallowfreejoingroup,
    isoffaudio: muted ? '1' : '0',
    isoffvideo: cameraOff ? '1' : '0',
    iscreater: meeting.createuid === userDefault.userid.value ? '1' : '0',
    sharescreen: '0',
  };
  if (joined.zoomkey === undefined && !isWebinar(meeting)) return failed(NO_HOST_ROOM);
  application.tell('joinmeeting', JSON.stringify(JoinMeetingNativeModel.write(joined)));
  keepInHistory(numberOf(meeting), meeting.theme);
  return ok(joined);
}

/** Answers the chosen group, or nothing for later. */
export type ChooseGroup = (groups: TGroupinfo[]) => Promise<TGroupinfo | undefined>;

/** Joins like `joinMeeting`, and asks for the breakout group before where members choose theirs. */
export async function joinMeetingALLProcess(
  entry: Entry,
  chooseGroup: ChooseGroup,
): Promise<Outcome<JoinMeetingNativeModel>> {
  const { meeting } = entry;
  hostMeeting.cachedGroupId = '';
  const hasGroups = (meeting.isgroup ?? '0') !== '0' && !isWebinar(meeting);
  const groups = hasGroups ? await getAllGroupInfoInMeeting(meeting.confid ?? '') : undefined;
  if (!groups?.ok) return joinMeeting(entry);

  const { isallowfreejoingroup = '1', groupinfo = [] } = groups.value ?? {};
  const mayChoose = isallowfreejoingroup === '1' && groupinfo.length > 0;
  if (mayChoose) hostMeeting.cachedGroupId = (await chooseGroup(groupinfo))?.gid ?? '';
  return joinMeeting({ ...entry, meeting: { ...meeting, isallowfreejoingroup } });
}
