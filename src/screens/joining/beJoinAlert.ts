import { EARLY_JOIN_MINUTES, mustWaitForStart } from '../../api/records/entry';
import type { CreateMeetModel } from '../../api/records/meeting';
import { OrderModel } from '../../api/records/reservation';
import { getOrderModel } from '../../api/reservations';
import { addBeJoinMeeting } from '../../core/localLists';
import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/overlays/alerts';
import { showNotice } from '../../ui/overlays/notice';

const TOO_EARLY = {
  title: '未到会议开始时间',
  content: `您可以在会议开始前${EARLY_JOIN_MINUTES}分钟\n进入会议`,
};
const NO_HOST = { title: '主持人暂未进入会议', content: '本场会议需要主持人先进入会议\n才可以加入。' };

let shownCount = 0;

/** Sets `isShowInviteAlert` while an alert about an invitation is open. */
export async function markAsShown<T>(result: Promise<T>): Promise<T> {
  const count = (change: number) => {
    shownCount += change;
    userDefault.isShowInviteAlert.value = shownCount > 0;
  };
  count(1);
  return result.finally(() => count(-1));
}

/** Tells the user that they can't join yet. Returns whether the meeting was added to the join-later list. */
export async function showBeJoinAlert(
  meeting: CreateMeetModel,
  abortSignal: AbortSignal,
  isExist = false,
): Promise<boolean> {
  const reason = mustWaitForStart(meeting.settings) ? TOO_EARLY : NO_HOST;
  const confirm = isExist ? '知道了' : '离开并添加到会议列表';
  const confirmed = await markAsShown(showAlert({ ...reason, confirm }, abortSignal));
  if (!confirmed) return false;
  addBeJoinMeeting(JSON.stringify(OrderModel.write(getOrderModel(meeting))), meeting.uuid ?? '');
  if (!isExist && meeting.uuid) void showNotice('已添加到会议列表', 'complete');
  return true;
}
