import { NO_HOST_ROOM } from '../../api/failures';
import {
  type Entry,
  getAllGroupInfoInMeeting,
  isWebinar,
  memberIncoming,
  numberOf,
} from '../../api/hostMeeting';
import type { Outcome } from '../../api/operation';
import { JoinMeetingNativeModel } from '../../api/records/hostMeeting';
import type { TGroupinfo } from '../../api/records/template';
import { unlessAborted } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { keepInHistory } from '../../core/localLists';
import { failed, ok } from '../../core/result';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';

/** What is kept of the meeting that the host application runs. */
export const hostAppMeeting = {
  /** The breakout group that the user belongs to, or goes into on entering. */
  cachedGroupId: '',
};

/** A host without a screen for meetings refuses, and does so at once. */
const REFUSAL_TIMEOUT_MS = 1000;

function isTaken(meeting: JoinMeetingNativeModel): Promise<boolean> {
  const given = application.call('joinmeeting', JSON.stringify(JoinMeetingNativeModel.write(meeting)));
  const answered = given.then(
    () => true,
    () => false,
  );
  return Promise.race([answered, clock.sleep(REFUSAL_TIMEOUT_MS)]);
}

/** The room of a meeting of our own, if people are in one, is left: the others would go on seeing and hearing them. */
async function leaveOwnRoom() {
  if (!session.meetingToken) return;
  const { meetingManager } = await import('../../meeting/MVMeetingManager');
  meetingManager.current.peek()?.leaveMeeting('');
}

/** What the host application was given, or nothing when the person has given up before. */
type HandedOver = Promise<Outcome<JoinMeetingNativeModel> | undefined>;

/** Enters a meeting and hands it to the host application, which runs it in its own screen. */
async function handOver(entry: Entry, abortSignal: AbortSignal): HandedOver {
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
  await leaveOwnRoom();
  if (!(await isTaken(joined))) return failed(NO_HOST_ROOM);
  keepInHistory(numberOf(meeting), meeting.theme);
  return ok(joined);
}

/** Answers the chosen group, or nothing for later. */
type ChooseGroup = (groups: TGroupinfo[]) => Promise<TGroupinfo | undefined>;

/** Joins, and asks for the breakout group before where members choose theirs. */
export async function joinMeetingALLProcess(
  entry: Entry,
  chooseGroup: ChooseGroup,
  abortSignal: AbortSignal,
): HandedOver {
  const { meeting } = entry;
  hostAppMeeting.cachedGroupId = '';
  const hasGroups = (meeting.isgroup ?? '0') !== '0' && !isWebinar(meeting);
  const groups = hasGroups ? await getAllGroupInfoInMeeting(meeting.confid ?? '') : undefined;
  if (!groups?.ok) return handOver(entry, abortSignal);

  const { isallowfreejoingroup = '1', groupinfo = [] } = groups.value ?? {};
  const mayChoose = isallowfreejoingroup === '1' && groupinfo.length > 0;
  if (mayChoose) hostAppMeeting.cachedGroupId = (await chooseGroup(groupinfo))?.gid ?? '';
  return handOver({ ...entry, meeting: { ...meeting, isallowfreejoingroup } }, abortSignal);
}
