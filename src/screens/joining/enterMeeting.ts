import { failureText, type HttpErrorModel, NO_CONNECTION } from '../../api/failures';
import type { CreateMeetSucModel } from '../../api/records/meeting';
import { keepInHistory } from '../../core/localLists';
import { failed } from '../../core/result';
import type { meetingManager } from '../../meeting/MVMeetingManager';
import { showAlert } from '../../ui/above/alerts';
import { whileBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';

type Way = (manager: typeof meetingManager) => ReturnType<typeof manager.joinMeeting>;
type Entered = CreateMeetSucModel | undefined;

/** What follows refusals that need more than a notice, by result code: perhaps another try, which then answers. */
export type Refusals = Partial<Record<string, (error: HttpErrorModel) => Promise<Entered>>>;

export const showFailure = (error: HttpErrorModel) => void showNotice(failureText(error), 'fail');

/** What runs a meeting is loaded when somebody enters the first. */
const take = (way: Way) =>
  import('../meeting/stage').then(
    ({ meetingManager }) => way(meetingManager),
    () => failed(NO_CONNECTION),
  );

/**
 * Takes one of the manager's ways into a meeting; its pages come by themselves. Answers the service's reply,
 * or nothing when it refused, which the person is told, or when it is no longer wanted.
 */
export async function enterMeeting(way: Way, refusals: Refusals = {}): Promise<Entered> {
  const reply = await whileBusy(take(way));
  if (!reply || reply.ok) return reply?.value;
  const goOn = refusals[reply.error.result];
  if (goOn) return goOn(reply.error);
  showFailure(reply.error);
  return undefined;
}

/** A way into a meeting that was there already: it is kept in the join history. */
export const known =
  (way: Way): Way =>
  async (manager) => {
    const reply = await way(manager);
    if (reply?.ok) {
      const { confid, theme } = reply.value.conf ?? {};
      keepInHistory(confid, theme);
    }
    return reply;
  };

/** Without the push channel no meeting goes well. While it is lost, offers to open it again. */
export async function isPushChannelLost(): Promise<boolean> {
  const loaded = await import('../../meeting/push/WebSocketManager').catch(() => undefined);
  if (!loaded?.webSocketManager.isLost.value) return false;
  const again = await showAlert({
    title: '部分会议服务已断开',
    content: '暂时无法顺利加入 / 开始会议。点击“重试”，我们会尝试继续连接。',
    confirm: '重试',
    cancel: '稍后',
  });
  if (again) loaded.webSocketManager.openSocket();
  return true;
}
