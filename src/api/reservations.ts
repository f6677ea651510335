import { userDefault } from '../core/UserDefault';
import { first, operation, rows } from './operation';
import { CreateMeetModel } from './records/meeting';
import { OrderMeetRequestModel, OrderModel } from './records/reservation';
import { del, get, path, post, put } from './transport';

/** A page of the user's scheduled meetings; pages count from 1. */
export const httpGetOrderMeetList = operation(
  (page: number) =>
    get('/cc/v1/reserve/list', { operator: userDefault.userid.value, page_size: 50, page_index: page }),
  { read: OrderMeetRequestModel.read },
);

/** A page of the coming occurrences of a recurring meeting. */
export const httpGetCycleMeetList = operation(
  ({ cycle_id, page }: { cycle_id: string | undefined; page: number }) =>
    get(path`/cc/v1/reserve/cycle/${cycle_id}/${userDefault.userid.value}`, {
      status: 1,
      page_size: 10,
      page_index: page,
    }),
  { read: rows(OrderModel) },
);

/** The running meetings that the user takes part in. */
export const httpGetRunningMeeting = operation(() => get('/cc/v1/conferences/participants/runing-conf'), {
  read: rows(CreateMeetModel),
});

export const httpCreateOrderMeeting = operation(
  (reservation: OrderModel) => post('/cc/v1/reserve', OrderModel.write(reservation)),
  { read: first(OrderModel) },
);

export const editorOrderMeeting = operation(
  ({ reserve_id, ...reservation }: OrderModel) =>
    put(path`/cc/v1/reserve/${reserve_id}`, OrderModel.write(reservation)),
  { read: first(OrderModel) },
);

/** Deletes one scheduled meeting, or with `cycle_id` all its recurrences. */
export const httpDeleteOrderMeeting = operation(
  ({ reserve_id, cycle_id }: { reserve_id: string | undefined; cycle_id?: string }) =>
    del(path`/cc/v1/reserve/${reserve_id}`, {
      operator: userDefault.userid.value,
      cycle_id: cycle_id || undefined,
    }),
);
