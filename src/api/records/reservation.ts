import { fromWire, toWire } from '../../core/dates';
import {
  anyArray,
  displayName,
  fieldsOf,
  integer,
  listOf,
  record,
  type Schema,
  sparseRecord,
  string,
  type TypeOf,
  withDefault,
} from './record';

export const ReservationSettings = record({
  ...fieldsOf(integer, 'is_enable_waiting_room', 'is_open_host_video_when_join'),
  ...fieldsOf(integer, 'is_open_participant_video_when_join', 'participant_join_mute_type'),
  ...fieldsOf(integer, 'water_mark_mode', 'water_mark_alpha'),
  water_mark_option: anyArray,
  is_allow_join_before_host: integer,
});
export type ReservationSettings = TypeOf<typeof ReservationSettings>;

/** The recurrence rule of a series. `records/recurrence.ts` describes the values. */
export const CycleInfo = record({
  cycle_end: anyArray,
  cycle_interval: withDefault(integer, 1),
  cycle_custom_type: integer,
  cycle_custom_options: anyArray,
});
export type CycleInfo = TypeOf<typeof CycleInfo>;

/** The `status` of a scheduled meeting that is running. */
export const RESERVATION_RUNNING = 2;

/** A date and time in UTC+8, for example 2024-03-05 09:07:03. The service may leave out the seconds. */
const wireTime: Schema<string> = {
  ...string,
  read(json) {
    const text = string.read(json);
    const time = fromWire(text);
    return time ? toWire(time) : text;
  },
};

/** A scheduled meeting. */
export const OrderModel = sparseRecord({
  ...fieldsOf(string, 'reserve_id', 'operator'),
  theme: displayName,
  start_time: wireTime,
  /** In seconds. */
  duration: integer,
  ...fieldsOf(string, 'timezone', 'password', 'confid'),
  settings: ReservationSettings,
  ...fieldsOf(string, 'username', 'usertel', 'accid'),
  status: integer,
  ...fieldsOf(string, 'share_text', 'hasFocus'),
  cycle_type: integer,
  ...fieldsOf(string, 'cycle_id', 'cycle_end'),
  cycle_count: integer,
  cycle_info: CycleInfo,
  uuid: string,
});
export type OrderModel = TypeOf<typeof OrderModel>;

/** The scheduled meetings of one day. */
export const OrderMeetDateModel = record({ date: string, list: listOf(OrderModel) });
export type OrderMeetDateModel = TypeOf<typeof OrderMeetDateModel>;

export const Page = record(fieldsOf(integer, 'page_index', 'page_size', 'page_count', 'page_total'));
export type Page = TypeOf<typeof Page>;

export const OrderMeetRequestModel = record({
  result: integer,
  data: listOf(OrderMeetDateModel),
  page: Page,
});
export type OrderMeetRequestModel = TypeOf<typeof OrderMeetRequestModel>;
