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

/** One of the manager's ways into a meeting, as long as it is wanted. */
export type JoinCall = (
  manager: typeof meetingManager,
  abortSignal: AbortSignal,
) => ReturnType<typeof manager.joinMeeting>;
export type JoinResult = CreateMeetSucModel | undefined;

/** What follows refusals that need more than a notice, by result code: perhaps another try, which then answers. */
export type Refusals = Partial<Record<string, (error: HttpErrorModel) => Promise<JoinResult>>>;

export const showFailureWithCode = (error: HttpErrorModel) => void showNotice(failureText(error), 'fail');

/** Loads `meetingManager`, which runs the meetings. */
export const loadManager = lazily(() => import('../meeting/stage'));
const loadPushChannel = lazily(() => import('../../meeting/push/WebSocketManager'));

/** Loads what runs a meeting and shows it: at the latest when somebody enters the first. */
export function prepareMeeting() {
  for (const load of [loadManager, loadPushChannel]) void load().catch(() => {});
  for (const name of ['/MeetingConnecting', '/InMeeting', '/EndMeeting'] as const) navigation.prepare(name);
}

async function loadAndJoin(join: JoinCall, abortSignal: AbortSignal) {
  prepareMeeting();
  const loaded = await loadManager().catch(() => undefined);
  if (!loaded) return failed(NO_CONNECTION);
  if (abortSignal.aborted) return undefined;
  const reply = await join(loaded.meetingManager, abortSignal);
  // The meeting goes first; then the page that has asked is drawn anew.
  await clock.sleep(0);
  return reply;
}

/**
 * Takes a way into a meeting; its pages come by themselves. Answers the service's reply, or nothing when it refused,
 * which the person is told, or when it is no longer wanted: `abortSignal` has ended, or the person has stepped back.
 */
export async function enterMeeting(
  join: JoinCall,
  abortSignal: AbortSignal,
  refusals: Refusals = {},
): Promise<JoinResult> {
  const attempt = new Attempts(abortSignal);
  const reply = await whileBusy(loadAndJoin(join, attempt.next()), undefined, () => attempt.end());
  if (!reply || reply.ok) return reply?.value;
  const goOn = refusals[reply.error.result];
  if (goOn) return goOn(reply.error);
  showFailureWithCode(reply.error);
  return undefined;
}

/** A way into a meeting that was there already: it is kept in the join history. */
export const withHistory =
  (join: JoinCall): JoinCall =>
  async (manager, abortSignal) => {
    const reply = await join(manager, abortSignal);
    if (reply?.ok) keepInHistory(reply.value.conf?.confid, reply.value.conf?.theme);
    return reply;
  };

const CHANNEL_LOST = {
  title: '部分会议服务已断开',
  content: '暂时无法顺利加入 / 开始会议。点击“重试”，我们会尝试继续连接。',
  confirm: '重试',
  cancel: '稍后',
};

/** Without the push channel no meeting goes well. While it is lost, offers to open it again. */
export async function isPushChannelLost(abortSignal: AbortSignal): Promise<boolean> {
  const loaded = await loadPushChannel().catch(() => undefined);
  if (!loaded?.webSocketManager.isLost.value) return false;
  const again = await showAlert(CHANNEL_LOST, abortSignal);
  if (again && !(await whileBusy(loaded.webSocketManager.reopen()))) {
    void showNotice('网络连接异常，请检查网络', 'fail');
  }
  return true;
}
