import { isNetworkError, isRetryable, NO_CONNECTION } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import type { OrderModel } from '../../api/records/reservation';
import { httpDeleteOrderMeeting } from '../../api/reservations';
import { formatyueri } from '../../core/dates';
import { themeOrNumber } from '../../core/meetingNumber';
import { RecentlySaved } from '../../core/RecentlySaved';
import { failed, ok } from '../../core/result';
import { removeFromCalendar } from '../../platform/calendar';
import { Alert, openAlert } from '../../ui/overlays/Alert';
import { showAlert } from '../../ui/overlays/alerts';
import { whileBusy } from '../../ui/overlays/busy';
import { topPageSignal } from '../../ui/overlays/Layers';
import { showNotice } from '../../ui/overlays/notice';
import { loadLatest, NOT_FOUND, showOwnChange } from './latest';
import { startOf, timesOf } from './times';

/** The requests without a response. The meeting may be cancelled, although the service still lists it. */
const unanswered = new RecentlySaved<string>();

/**
 * Whether a meeting of a series was cancelled. Its id may belong to the following meeting then. Returns `undefined` if
 * that is unknown.
 */
async function isCancelled(order: OrderModel): Promise<boolean | undefined> {
  const latest = await loadLatest(order, false);
  if (latest.ok) return startOf(latest.value) !== startOf(order);
  return latest.error === NOT_FOUND || undefined;
}

/** Cancels a meeting or its series at the service. Succeeds also if that has already happened. */
async function cancel(order: OrderModel, isSeries: boolean): Promise<Outcome<unknown>> {
  const { reserve_id, cycle_id } = order;
  const isOneOfSeries = Boolean(cycle_id) && !isSeries;
  const request = `${reserve_id} ${startOf(order)} ${isSeries}`;
  const isRepeated = unanswered.values.includes(request);
  if (isRepeated && isOneOfSeries) {
    const isDone = await isCancelled(order);
    if (isDone) return ok(undefined);
    // another request could cancel the following meeting
    if (isDone === undefined) return failed(NO_CONNECTION);
  }
  const reply = await httpDeleteOrderMeeting({ reserve_id, cycle_id: isSeries ? cycle_id : undefined });
  if (reply.ok) return reply;
  // the service rejects the cancellation of a meeting that is already cancelled
  if (isRepeated && !isRetryable(reply.error)) return ok(undefined);
  if (!isRepeated && isNetworkError(reply.error)) {
    unanswered.add(request);
    // a repeated request could cancel the next meeting of the series, and an outdated list wouldn't show that
    if (!isOneOfSeries) return cancel(order, isSeries);
    return (await isCancelled(order)) ? ok(undefined) : reply;
  }
  const latest = await loadLatest(order, isSeries);
  if (!latest.ok) return latest.error === NOT_FOUND ? ok(undefined) : reply;
  // a series is identified by its next meeting, which may be another one by now
  return latest.value.reserve_id === reserve_id ? reply : cancel(latest.value, isSeries);
}

/** Cancels a scheduled meeting or its series. Returns whether that was successful. */
async function deleteOrder(order: OrderModel, isSeries: boolean): Promise<boolean> {
  const { reserve_id = '' } = order;
  const reply = await whileBusy(cancel(order, isSeries));
  if (reply.ok) {
    void showOwnChange({ before: order, isSeries });
    void removeFromCalendar(reserve_id);
  } else void showNotice(`删除失败，${reply.error.msg},${reply.error.result}`, 'fail');
  return reply.ok;
}

/** Asks for confirmation and cancels a meeting. Returns whether it was cancelled. */
export async function deleteOrderMeeting(order: OrderModel): Promise<boolean> {
  const times = order.cycle_id ? timesOf(order) : undefined;
  const day = times ? `${formatyueri(times.start)}的` : '';
  const content = `确定删除${day}“${themeOrNumber(order)}”？`;
  const question = { title: '提示', content, confirm: '删除', cancel: '取消' };
  return Boolean(await showAlert(question, topPageSignal())) && deleteOrder(order, false);
}

/** Asks for confirmation and cancels a whole series. Returns whether it was cancelled. */
export async function deleteCycleMeeting(order: OrderModel): Promise<boolean> {
  const title = '取消本轮周期会议';
  const content = '“取消本轮周期会议”后将取消全部本轮周期会议';
  const question = { title, content, confirm: title, cancel: '暂不' };
  return Boolean(await showAlert(question, topPageSignal())) && deleteOrder(order, true);
}

/** Asks whether to cancel a meeting or its whole series. Returns whether one of them was cancelled. */
export async function deleteOneOrAll(order: OrderModel): Promise<boolean> {
  const content = '“取消会议”仅取消本场会议';
  const choice = await openAlert<'one' | 'all'>(
    { content },
    (close) => (
      <Alert
        title="取消会议"
        content={content}
        buttons={[
          { text: '取消会议', press: () => close('one') },
          { text: '取消本轮周期会议', press: () => close('all') },
          { text: '暂不', press: () => close(), main: true },
        ]}
      />
    ),
    topPageSignal(),
  );
  return choice !== undefined && deleteOrder(order, choice === 'all');
}
