import type { OrderModel } from '../../api/records/reservation';
import { httpDeleteOrderMeeting, markCancelled } from '../../api/reservations';
import { formatyueri } from '../../core/dates';
import { removeFromCalendar } from '../../platform/calendar';
import { Alert, openAlert } from '../../ui/above/Alert';
import { showAlert } from '../../ui/above/alerts';
import { whileBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';
import { timesOf } from './times';

/** Cancels one planned meeting, or its series. Answers whether that went well. */
async function deleteOrder({ reserve_id = '', cycle_id }: OrderModel, isSeries: boolean): Promise<boolean> {
  const which = { reserve_id, cycle_id: isSeries ? cycle_id : undefined };
  const reply = await whileBusy(httpDeleteOrderMeeting(which));
  if (reply.ok) {
    markCancelled(isSeries ? cycle_id : reserve_id);
    void removeFromCalendar(reserve_id);
  } else void showNotice(`删除失败，${reply.error.msg},${reply.error.result}`, 'fail');
  return reply.ok;
}

/** Each of these asks first, and answers whether the meeting is cancelled. */
export async function deleteOrderMeeting(order: OrderModel): Promise<boolean> {
  const day = order.cycle_id ? `${formatyueri(timesOf(order).start)}的` : '';
  const content = `确定删除${day}“${order.theme}”？`;
  const question = { title: '提示', content, confirm: '删除', cancel: '取消' };
  return Boolean(await showAlert(question)) && deleteOrder(order, false);
}

export async function deleteCycleMeeting(order: OrderModel): Promise<boolean> {
  const title = '取消本轮周期会议';
  const content = '“取消本轮周期会议”后将取消全部本轮周期会议';
  return (
    Boolean(await showAlert({ title, content, confirm: title, cancel: '暂不' })) && deleteOrder(order, true)
  );
}

export async function deleteOneOrAll(order: OrderModel): Promise<boolean> {
  const content = '“取消会议”仅取消本场会议';
  const which = await openAlert<'one' | 'all'>({ content }, (close) => (
    <Alert
      title="取消会议"
      content={content}
      buttons={[
        { text: '取消会议', press: () => close('one') },
        { text: '取消本轮周期会议', press: () => close('all') },
        { text: '暂不', press: () => close(), main: true },
      ]}
    />
  ));
  return which !== undefined && deleteOrder(order, which === 'all');
}
