import type { HttpErrorModel } from '../../api/failures';
import {
  changeHost,
  groupDeleteUserInMeeting,
  meetingMemberJoinGroup,
  zoomConfStarted,
} from '../../api/hostMeeting';
import type { Outcome } from '../../api/operation';
import { isObject, type JsonObject, string } from '../../api/records/record';
import { SignInData } from '../../api/records/rollCall';
import { isResult, ResultCode } from '../../api/resultCodes';
import { queryUserSignIn, stopSignIn } from '../../api/rollCall';
import {
  liveMemberHandAllDown,
  liveMemberHandDown,
  liveMemberHandUp,
  liveServerMemberHealthCheck,
  liveServerMemberIncomings,
  liveServerMemberLeaves,
  sendLiveChatMessage,
} from '../../api/webinar';
import { navigation } from '../../core/navigation';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { PlatformError } from '../../host/HostPort';
import type { HostMethods } from '../../host/MethodChannelManager';
import { exitApp } from '../../platform/exit';
import { showAlert } from '../../ui/overlays/alerts';
import { answerCall } from '../joining/answerCall';
import { hostAppMeeting } from './hostAppMeeting';
import { pushPadPage } from './pushPadPage';

/** A method that does nothing unless it gets a map. */
const withMap = (run: (args: JsonObject) => unknown) => (args: unknown) =>
  isObject(args) ? run(args) : undefined;

const withText = (run: (text: string) => void) => (args: unknown) => {
  if (typeof args === 'string') run(args);
};

/** The service's own reply, for the host to read. */
async function passOn(reply: Promise<Outcome<unknown>>): Promise<unknown> {
  const outcome = await reply;
  if (outcome.ok) return outcome.value;
  throw new PlatformError(outcome.error.result, outcome.error.msg);
}

const member = ({ meetingid, memid }: JsonObject) => ({
  confid: string.read(meetingid),
  memid: string.read(memid),
});

/** Answers why the query failed. */
async function reportSignIn(id: string): Promise<HttpErrorModel | undefined> {
  const found = await queryUserSignIn({ id, userid: userDefault.userid.value });
  if (!found.ok) return found.error;
  const { extends: _, ...task } = SignInData.write(found.value.data ?? {});
  application.tell('updateSignin', task);
  return undefined;
}

async function confirmEntry({ confStarted, signinid }: JsonObject) {
  if (!isObject(confStarted)) return;
  const { userTel, userid } = userDefault;
  const started = await zoomConfStarted({
    ...confStarted,
    ...(userTel.value !== undefined && { usertel: userTel.value }),
    ...(userid.value !== undefined && { userid: userid.value }),
  });
  if (!started.ok) return;
  const { confid, zoomuid } = confStarted;
  const gid = hostAppMeeting.cachedGroupId;
  if (gid && typeof confid === 'string' && typeof zoomuid === 'string')
    meetingMemberJoinGroup({ confid, gid, uid: [zoomuid], isLive: false });
  if (!signinid || typeof signinid !== 'string') return;
  const refused = await reportSignIn(signinid);
  if (refused && isResult(refused, ResultCode.noMeetingToSignIn)) application.tell('leaveErrorMeeting', '');
}

async function stopRollCall(task: { confid: string; signinid: string }) {
  const stopped = await stopSignIn(task);
  if (stopped.ok) application.tell('signInStopSuccessful');
  else application.tell('signInStopFailure', stopped.error.msg);
}

/** What the host application calls, answered by the application itself whatever page is open. */
export const hostMethods: HostMethods = {
  EnterMeetingConfirm(args: unknown) {
    userDefault.isInMeetingHttp.value = true;
    if (isObject(args)) confirmEntry(args);
  },

  EnterLiveMeetingConfirm(args: unknown) {
    userDefault.isInMeetingHttp.value = true;
    if (!isObject(args)) return undefined;
    if (!args.meetingid || !args.memid) return { result: '1' };
    return passOn(liveServerMemberIncomings(member(args)));
  },

  LeaveLiveMeetingConfirm(args: unknown) {
    userDefault.isInMeetingHttp.value = false;
    return isObject(args) ? passOn(liveServerMemberLeaves(member(args))) : undefined;
  },

  LiveMeetingHealthCheck: withMap((args) => passOn(liveServerMemberHealthCheck(member(args)))),
  LiveMeetingRaiseHand: withMap((args) => passOn(liveMemberHandUp(member(args)))),
  LiveMeetingHandDown: withMap((args) => passOn(liveMemberHandDown(member(args)))),
  ChangeHost: withMap((args) => passOn(changeHost(member(args)))),

  LiveMeetingAllHandDown: withMap(({ meetingid }) => {
    liveMemberHandAllDown(string.read(meetingid));
  }),

  LiveMeetingExpression: withMap((args) =>
    passOn(
      sendLiveChatMessage({
        content: string.read(args.content),
        tomeetingid: string.read(args.tomeetingid),
        frommemid: string.read(args.frommemid),
        fromusername: string.read(args.fromusername),
        isExpression: true,
      }),
    ),
  ),

  LiveMeetingMemberJoinGroup(args: JsonObject) {
    const { confid, memid } = member(args);
    const gid = hostAppMeeting.cachedGroupId;
    if (gid && confid && memid) meetingMemberJoinGroup({ confid, gid, uid: [memid], isLive: true });
  },

  LeaveGroup: withMap(({ confid = '', zoomuid = '' }) => {
    const gid = hostAppMeeting.cachedGroupId;
    if (gid && confid && zoomuid)
      groupDeleteUserInMeeting({ confid: string.read(confid), gid, uid: [string.read(zoomuid)] });
  }),

  UpdateGid: withText((gid) => {
    hostAppMeeting.cachedGroupId = gid;
  }),

  QuerySignIn: withText((id) => {
    if (id.length > 1) reportSignIn(id);
  }),

  SigInStopHttpAction: withMap(({ confid = '', signinid = '' }) => {
    stopRollCall({ confid: string.read(confid), signinid: string.read(signinid) });
  }),

  zoomFailure(reason: unknown) {
    const content = `会议系统初始化失败，请重新启动,${reason}`;
    showAlert({ title: '提示', content, confirm: '确定' }).then((isRead) => isRead && exitApp());
  },

  pushPadPage: withMap((page) => void pushPadPage(page)),

  savePushToken: withText((token) => {
    userDefault.pushToken.value = token;
  }),

  pushTokenExpired() {
    if (userDefault.loginState.value) session.isPushTokenExpired.value = true;
  },

  invitePush(args: unknown) {
    userDefault.notificationData.value = '';
    if (!isObject(args) || !userDefault.loginState.value) return;
    if (navigation.current.value === '/init') userDefault.notificationData.value = JSON.stringify(args);
    else navigation.openForHost('/InvitedJoinMeeting', args);
  },

  answerInvite: withMap(({ meetingId, createuname }) => {
    const name = typeof createuname === 'string' ? createuname : undefined;
    void answerCall({ confid: string.read(meetingId), username: name }, session.signal);
  }),
};
