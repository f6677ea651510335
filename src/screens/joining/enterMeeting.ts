import { failureText, type HttpErrorModel, NO_CONNECTION } from '../../api/failures';
import type { CreateMeetSucModel } from '../../api/records/meeting';
import { clock } from '../../core/clock';
import { lazily } from '../../core/lazily';
import { Attempts } from '../../core/lifetime';
import { keepInHistory } from '../../core/localLists';
import { navigation } from '../../core/navigation';
import { failed } from '../../core/result';
import type { meetingManager } from '../../meeting/MVMeetingManager';
import { showAlert } from '../../ui/above/alerts';
import { whileBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';

/** One of the manager's ways into a meeting, as long as it is wanted. */
export type Entrance = (
  manager: typeof meetingManager,
  wanted: AbortSignal,
) => ReturnType<typeof manager.joinMeeting>;
export type Entered = CreateMeetSucModel | undefined;

/** What follows refusals that need more than a notice, by result code: perhaps another try, which then answers. */
export type Refusals = Partial<Record<string, (error: HttpErrorModel) => Promise<Entered>>>;

export const showFailureWithCode = (error: HttpErrorModel) => void showNotice(failureText(error), 'fail');

const loadManager = lazily(() => import('../meeting/stage'));
const loadPushChannel = lazily(() => import('../../meeting/push/WebSocketManager'));

/** Loads what runs a meeting and shows it: at the latest when somebody enters the first. */
export function prepareMeeting() {
  for (const load of [loadManager, loadPushChannel]) void load().catch(() => {});
  for (const name of ['/MeetingConnecting', '/InMeeting', '/EndMeeting'] as const) navigation.prepare(name);
}

async function take(entrance: Entrance, wanted: AbortSignal) {
  prepareMeeting();
  const loaded = await loadManager().catch(() => undefined);
  if (!loaded) return failed(NO_CONNECTION);
  if (wanted.aborted) return undefined;
  const reply = await entrance(loaded.meetingManager, wanted);
  // The meeting goes first; then the page that has asked is drawn anew.
  await clock.sleep(0);
  return reply;
}

/**
 * Takes a way into a meeting; its pages come by themselves. Answers the service's reply, or nothing when it refused,
 * which the person is told, or when it is no longer wanted: `life` has ended, or the person has stepped back.
 */
export async function enterMeeting(
  entrance: Entrance,
  life: AbortSignal,
  refusals: Refusals = {},
): Promise<Entered> {
  const attempt = new Attempts(life);
  const reply = await whileBusy(take(entrance, attempt.next()), undefined, () => attempt.end());
  if (!reply || reply.ok) return reply?.value;
  const goOn = refusals[reply.error.result];
  if (goOn) return goOn(reply.error);
  showFailureWithCode(reply.error);
  return undefined;
}

/** A way into a meeting that was there already: it is kept in the join history. */
export const known =
  (entrance: Entrance): Entrance =>
  async (manager, wanted) => {
    const reply = await entrance(manager, wanted);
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
export async function isPushChannelLost(life: AbortSignal): Promise<boolean> {
  const loaded = await loadPushChannel().catch(() => undefined);
  if (!loaded?.webSocketManager.isLost.value) return false;
  const again = await showAlert(CHANNEL_LOST, life);
  if (again && !(await whileBusy(loaded.webSocketManager.reopen()))) {
    void showNotice('网络连接异常，请检查网络', 'fail');
  }
  return true;
}
