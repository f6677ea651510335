import { EventBus } from '../core/EventBus';
import { addBeJoinMeeting } from '../core/localLists';
import { userDefault } from '../core/UserDefault';
import { showAlert } from '../ui/above/alerts';
import type { CreateMeetModel } from './records/meeting';
import { OrderModel } from './records/reservation';
import { getOrderModel } from './reservations';

const TOO_EARLY = { title: '未到会议开始时间', content: '您可以在会议开始前30分钟\n进入会议' };
const NO_HOST = { title: '主持人暂未进入会议', content: '本场会议需要主持人先进入会议\n才可以加入。' };

/** Says that a meeting can't be entered yet, and keeps it in the list of those to join later. Answers whether it did. */
export async function showBeJoinAlert(meeting: CreateMeetModel, isExist = false): Promise<boolean> {
  userDefault.isShowInviteAlert.value = true;
  const reason = meeting.settings?.is_allow_join_before_host === 1 ? TOO_EARLY : NO_HOST;
  const confirmed = await showAlert({ ...reason, confirm: isExist ? '知道了' : '离开并添加到会议列表' });
  userDefault.isShowInviteAlert.value = false;
  if (!confirmed) return false;
  addBeJoinMeeting(JSON.stringify(OrderModel.write(getOrderModel(meeting))), meeting.uuid ?? '');
  EventBus.emit('reload_meeting_data');
  return true;
}
