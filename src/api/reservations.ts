import { clock } from '../core/clock';
import { toWire } from '../core/dates';
import { userDefault } from '../core/UserDefault';
import { accountId } from './accountId';
import { operation } from './operation';
import { CreateMeetModel } from './records/meeting';
import { OrderMeetRequestModel, OrderModel } from './records/reservation';
import { allItems, firstItem } from './reply';
import { del, get, path, post, put } from './transport';

/** Loads one page of the user's scheduled meetings. The first page is 1. */
export const httpGetOrderMeetList = operation(
  (page: number) =>
    get('/cc/v1/reserve/list', { operator: userDefault.userid.value, page_size: 50, page_index: page }),
  { read: OrderMeetRequestModel.read },
);

/** Loads one page of the remaining meetings of a series. */
export const httpGetCycleMeetList = operation(
  ({ cycle_id, page }: { cycle_id: string | undefined; page: number }) =>
    get(path`/cc/v1/reserve/cycle/${cycle_id}/${userDefault.userid.value}`, {
      status: 1,
      page_size: 10,
      page_index: page,
    }),
  { read: allItems(OrderModel) },
);

/** Loads the running meetings of which the user is a member. */
export const httpGetRunningMeeting = operation(() => get('/cc/v1/conferences/participants/runing-conf'), {
  read: allItems(CreateMeetModel),
});

export const httpCreateOrderMeeting = operation(
  (reservation: OrderModel) => post('/cc/v1/reserve', OrderModel.write(reservation)),
  { read: firstItem(OrderModel) },
);

export const editorOrderMeeting = operation(
  ({ reserve_id, ...reservation }: OrderModel) =>
    put(path`/cc/v1/reserve/${reserve_id}`, OrderModel.write(reservation)),
  { read: firstItem(OrderModel) },
);

/** Cancels a scheduled meeting, or its whole series if `cycle_id` is given. */
export const httpDeleteOrderMeeting = operation(
  ({ reserve_id, cycle_id }: { reserve_id?: string; cycle_id?: string }) =>
    del(path`/cc/v1/reserve/${reserve_id}`, {
      operator: userDefault.userid.value,
      cycle_id: cycle_id || undefined,
    }),
);

/** Returns a new reservation with default values. */
export const newReservation = (): OrderModel => ({
  settings: {
    is_enable_waiting_room: 0,
    is_open_host_video_when_join: 0,
    is_open_participant_video_when_join: 0,
    participant_join_mute_type: 0,
    is_allow_join_before_host: 1,
  },
  timezone: 'Asia/Shanghai',
  confid: userDefault.userMeetingid.value,
  theme: `${userDefault.userName.value ?? ''}的会议`,
  username: userDefault.userName.value ?? '',
  usertel: userDefault.userTel.value ?? '',
  accid: accountId(),
});

const DEFAULT_DURATION_S = 1800;

/** Converts a meeting to a reservation, so that the home page can list it. */
export function getOrderModel(meeting: CreateMeetModel): OrderModel {
  const { theme, username, confid, share_text, uuid, password, start_time, end_time = 0 } = meeting;
  const hasDuration = start_time && end_time > start_time;
  return {
    theme,
    username,
    confid,
    share_text,
    uuid,
    password,
    // a meeting without a start time may begin at any time, so it is listed for today
    start_time: toWire(new Date(start_time ? start_time * 1000 : clock.now())),
    duration: hasDuration ? end_time - start_time : DEFAULT_DURATION_S,
  };
}
