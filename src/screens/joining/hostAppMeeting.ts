import { NO_HOST_ROOM } from '../../api/failures';
import {
  getAllGroupInfoInMeeting,
  type HostAppJoin,
  isWebinar,
  meetingNumberOf,
  memberIncoming,
} from '../../api/hostMeeting';
import type { Outcome } from '../../api/operation';
import { JoinMeetingNativeModel } from '../../api/records/hostMeeting';
import type { TGroupinfo } from '../../api/records/template';
import { unlessAborted } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { isInMeeting } from '../../core/isInMeeting';
import { keepInHistory } from '../../core/localLists';
import { failed, ok } from '../../core/result';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';

/** The meeting in the host app's own screen. */
export const hostAppMeeting = {
  /** The breakout group that the user is in, or will join after the meeting has started. */
  cachedGroupId: '',
};

/** A host app without a screen for meetings rejects "joinmeeting" within this time. */
const REJECTION_TIMEOUT_MS = 1000;

/** Returns whether the host app joins the meeting. */
function joinInScreenOfHostApp(meeting: JoinMeetingNativeModel): Promise<boolean> {
  const call = application.call('joinmeeting', JSON.stringify(JoinMeetingNativeModel.write(meeting)));
  const isAccepted = call.then(
    () => true,
    () => false,
  );
  return Promise.race([isAccepted, clock.sleep(REJECTION_TIMEOUT_MS)]);
}

/** Leaves the meeting in the application, if there is one. Otherwise its members would still see and hear the user. */
async function leaveCurrentMeeting() {
  if (!isInMeeting.value) return;
  const { meetingManager } = await import('../../meeting/MVMeetingManager');
  meetingManager.current.peek()?.leaveMeeting('');
}

/** The record that the host app has received, or `undefined` if the user has cancelled. */
type HandOverResult = Promise<Outcome<JoinMeetingNativeModel> | undefined>;

/** Joins a meeting at the service, and hands it over to the host app's screen. */
async function handOver(entry: HostAppJoin, abortSignal: AbortSignal): HandOverResult {
  const { meeting, muted, cameraOff, username = userDefault.userName.value } = entry;
  const entered = abortSignal.aborted
    ? undefined
    : await unlessAborted(abortSignal, memberIncoming({ ...entry, username }));
  if (!entered?.ok) return entered;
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
  const hasKey = joined.zoomkey !== undefined || isWebinar(meeting);
  if (!hasKey) return failed(NO_HOST_ROOM);
  await leaveCurrentMeeting();
  if (!(await joinInScreenOfHostApp(joined))) return failed(NO_HOST_ROOM);
  keepInHistory(meetingNumberOf(meeting), meeting.theme);
  return ok(joined);
}

/** Resolves to `undefined` if the user wants to choose later. */
type ChooseGroup = (groups: TGroupinfo[]) => Promise<TGroupinfo | undefined>;

/** Joins a meeting in the host app's screen. If members may choose their breakout group, asks the user first. */
export async function joinMeetingALLProcess(
  entry: HostAppJoin,
  chooseGroup: ChooseGroup,
  abortSignal: AbortSignal,
): HandOverResult {
  const { meeting } = entry;
  hostAppMeeting.cachedGroupId = '';
  const hasGroups = (meeting.isgroup ?? '0') !== '0' && !isWebinar(meeting);
  const groups = hasGroups ? await getAllGroupInfoInMeeting(meeting.confid ?? '') : undefined;
  if (!groups?.ok) return handOver(entry, abortSignal);

  const { isallowfreejoingroup = '1', groupinfo = [] } = groups.value ?? {};
  const canChoose = isallowfreejoingroup === '1' && groupinfo.length > 0;
  if (canChoose) hostAppMeeting.cachedGroupId = (await chooseGroup(groupinfo))?.gid ?? '';
  return handOver({ ...entry, meeting: { ...meeting, isallowfreejoingroup } }, abortSignal);
}
