import type { Outcome } from '../../api/operation';
import type { OrderModel } from '../../api/records/reservation';
import { httpDeleteOrderMeeting, markCancelled } from '../../api/reservations';
import { formatyueri } from '../../core/dates';
import { themeOrNumber } from '../../core/meetingNumber';
import { ok } from '../../core/result';
import { removeFromCalendar } from '../../platform/calendar';
import { Alert, openAlert } from '../../ui/overlays/Alert';
import { showAlert } from '../../ui/overlays/alerts';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { GONE, latest } from './latest';
import { timesOf } from './times';

/** Asks the service to cancel a meeting, or its series. What another device has cancelled already counts as well. */
async function cancel(order: OrderModel, isSeries: boolean): Promise<Outcome<unknown>> {
  const { reserve_id, cycle_id } = order;
  const reply = await httpDeleteOrderMeeting({ reserve_id, cycle_id: isSeries ? cycle_id : undefined });
  if (reply.ok) return reply;
  const now = await latest(order, isSeries);
  if (!now.ok) return now.error === GONE ? ok(undefined) : reply;
  // a series is asked for by its next meeting, which may be another one now
  return now.value.reserve_id === reserve_id ? reply : cancel(now.value, isSeries);
}

/** Cancels one planned meeting, or its series. Answers whether that went well. */
async function deleteOrder(order: OrderModel, isSeries: boolean): Promise<boolean> {
  const { reserve_id = '' } = order;
  const reply = await whileBusy(cancel(order, isSeries));
  if (reply.ok) {
    markCancelled(order, isSeries);
    void removeFromCalendar(reserve_id);
  } else void showNotice(`删除失败，${reply.error.msg},${reply.error.result}`, 'fail');
  return reply.ok;
}

/** Each of these asks first, and answers whether the meeting is cancelled. */
export async function deleteOrderMeeting(order: OrderModel): Promise<boolean> {
  const times = order.cycle_id ? timesOf(order) : undefined;
  const day = times ? `${formatyueri(times.start)}的` : '';
  const content = `确定删除${day}“${themeOrNumber(order)}”？`;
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
