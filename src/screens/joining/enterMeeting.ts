import { failureText, type HttpErrorModel, NO_CONNECTION } from '../../api/failures';
import type { CreateMeetSucModel } from '../../api/records/meeting';
import { Attempts } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { lazily } from '../../core/lazily';
import { keepInHistory } from '../../core/localLists';
import { navigation } from '../../core/navigation';
import { failed } from '../../core/result';
import type { meetingManager } from '../../meeting/MVMeetingManager';
import { showAlert } from '../../ui/overlays/alerts';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';

/** Joins, starts or creates a meeting with the manager, until `abortSignal` is aborted. */
export type JoinCall = (
  manager: typeof meetingManager,
  abortSignal: AbortSignal,
) => ReturnType<typeof manager.joinMeeting>;
export type JoinResult = CreateMeetSucModel | undefined;

/** Handles errors that need more than a notice, by result code. A handler may try again and return the new result. */
export type ErrorHandlers = Partial<Record<string, (error: HttpErrorModel) => Promise<JoinResult>>>;

export const showFailureWithCode = (error: HttpErrorModel) => void showNotice(failureText(error), 'fail');

/** Loads `meetingManager`, which runs the meetings. */
export const loadManager = lazily(() => import('../meeting/stage'));

/** Preloads the code and the pages of a running meeting. */
export function preloadMeeting() {
  void loadManager().catch(() => {});
  for (const name of ['/MeetingConnecting', '/InMeeting', '/EndMeeting'] as const) navigation.prepare(name);
}

/** The browser has no WebRTC, or the user has switched it off. */
const NO_WEBRTC = { result: '', msg: '当前浏览器不支持音视频会议，请更换浏览器' };
/** Without the push channel, the user can't join. */
const PUSH_CHANNEL_LOST = { result: 'pushChannelLost', msg: '' };

async function loadAndJoin(join: JoinCall, abortSignal: AbortSignal) {
  if (!('RTCPeerConnection' in window)) return failed(NO_WEBRTC);
  preloadMeeting();
  const loaded = await loadManager().catch(() => undefined);
  if (!loaded) return failed(NO_CONNECTION);
  if (abortSignal.aborted) return undefined;
  if (loaded.webSocketManager.isLost.value) return failed(PUSH_CHANNEL_LOST);
  const reply = await join(loaded.meetingManager, abortSignal);
  // Lets `stage.ts` open the meeting's pages first. Only then does the page from which the user joins handle the reply.
  await clock.sleep(0);
  return reply;
}

/**
 * Joins a meeting and returns the response. `screens/meeting/stage.ts` then opens the pages of the meeting. Returns
 * `undefined` after an error, which a notice shows, or if the user has gone back or `abortSignal` was aborted.
 */
export async function enterMeeting(
  join: JoinCall,
  abortSignal: AbortSignal,
  errorHandlers: ErrorHandlers = {},
): Promise<JoinResult> {
  const attempt = new Attempts(abortSignal);
  const reply = await whileBusy(loadAndJoin(join, attempt.next()), undefined, () => attempt.end());
  if (!reply || reply.ok) return reply?.value;
  if (reply.error === PUSH_CHANNEL_LOST) return offerToReconnect(abortSignal);
  const handle = errorHandlers[reply.error.result];
  if (handle) return handle(reply.error);
  showFailureWithCode(reply.error);
  return undefined;
}

/** Adds the meeting to the join history after joining it. */
export const joinAndRemember =
  (join: JoinCall): JoinCall =>
  async (manager, abortSignal) => {
    const reply = await join(manager, abortSignal);
    if (reply?.ok) keepInHistory(reply.value.conf?.confid, reply.value.conf?.theme);
    return reply;
  };

const RECONNECT_QUESTION = {
  title: '部分会议服务已断开',
  content: '暂时无法顺利加入 / 开始会议。点击“重试”，我们会尝试继续连接。',
  confirm: '重试',
  cancel: '稍后',
};

async function offerToReconnect(abortSignal: AbortSignal): Promise<undefined> {
  if (!(await showAlert(RECONNECT_QUESTION, abortSignal))) return;
  const { webSocketManager } = await loadManager();
  if (!(await whileBusy(webSocketManager.reopen()))) void showNotice('网络连接异常，请检查网络', 'fail');
}
