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
import { pushPadPage } from '../../host/pushPadPage';
import { exitApp } from '../../platform/exit';
import { showAlert } from '../../ui/overlays/alerts';
import { hostAppMeeting } from '../joining/hostAppMeeting';
import { acceptCall, showCall } from '../joining/incomingCalls';

/** Ignores calls whose argument isn't an object. */
const withObject = (run: (args: JsonObject) => unknown) => (args: unknown) =>
  isObject(args) ? run(args) : undefined;

/** Ignores calls whose argument isn't a string. */
const withString = (run: (text: string) => void) => (args: unknown) => {
  if (typeof args === 'string') run(args);
};

/** Returns the service's response to the host app, or rejects its call. */
async function passOn(reply: Promise<Outcome<unknown>>): Promise<unknown> {
  const outcome = await reply;
  if (outcome.ok) return outcome.value;
  throw new PlatformError(outcome.error.result, outcome.error.msg);
}

const member = ({ meetingid, memid }: JsonObject) => ({
  confid: string.read(meetingid),
  memid: string.read(memid),
});

/** Sends the state of a roll call to the host app. Returns the error if the service rejects the request. */
async function reportRollCall(id: string): Promise<HttpErrorModel | undefined> {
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
  const error = await reportRollCall(signinid);
  if (error && isResult(error, ResultCode.noMeetingToSignIn)) application.tell('leaveErrorMeeting', '');
}

async function stopRollCall(task: { confid: string; signinid: string }) {
  const stopped = await stopSignIn(task);
  if (stopped.ok) application.tell('signInStopSuccessful');
  else application.tell('signInStopFailure', stopped.error.msg);
}

/** The methods that the host app can call at any time. `host/protocol.ts` describes them. */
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

  LiveMeetingHealthCheck: withObject((args) => passOn(liveServerMemberHealthCheck(member(args)))),
  LiveMeetingRaiseHand: withObject((args) => passOn(liveMemberHandUp(member(args)))),
  LiveMeetingHandDown: withObject((args) => passOn(liveMemberHandDown(member(args)))),
  ChangeHost: withObject((args) => passOn(changeHost(member(args)))),

  LiveMeetingAllHandDown: withObject(({ meetingid }) => {
    liveMemberHandAllDown(string.read(meetingid));
  }),

  LiveMeetingExpression: withObject((args) =>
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

  LeaveGroup: withObject(({ confid = '', zoomuid = '' }) => {
    const gid = hostAppMeeting.cachedGroupId;
    if (gid && confid && zoomuid)
      groupDeleteUserInMeeting({ confid: string.read(confid), gid, uid: [string.read(zoomuid)] });
  }),

  UpdateGid: withString((gid) => {
    hostAppMeeting.cachedGroupId = gid;
  }),

  QuerySignIn: withString((id) => {
    if (id.length > 1) reportRollCall(id);
  }),

  SigInStopHttpAction: withObject(({ confid = '', signinid = '' }) => {
    stopRollCall({ confid: string.read(confid), signinid: string.read(signinid) });
  }),

  zoomFailure(reason: unknown) {
    const content = `会议系统初始化失败，请重新启动,${reason}`;
    showAlert({ title: '提示', content, confirm: '确定' }).then((isRead) => isRead && exitApp());
  },

  pushPadPage: withObject((page) => void pushPadPage(page)),

  savePushToken: withString((token) => {
    userDefault.pushToken.value = token;
  }),

  pushTokenExpired() {
    if (userDefault.loginState.value) session.isPushTokenExpired.value = true;
  },

  invitePush(args: unknown) {
    userDefault.notificationData.value = '';
    if (!isObject(args) || !userDefault.loginState.value) return;
    if (navigation.current.value === '/init') userDefault.notificationData.value = JSON.stringify(args);
    else void showCall(args);
  },

  answerInvite: withObject(({ meetingId, createuname }) => {
    const name = typeof createuname === 'string' ? createuname : undefined;
    void acceptCall({ confid: string.read(meetingId), username: name }, session.signal);
  }),
};
