import {
  all,
  anyList,
  integer,
  listOf,
  name,
  orElse,
  record,
  sparseRecord,
  type TypeOf,
  text,
} from './record';

export const ReservationSettings = record({
  ...all(integer, 'is_enable_waiting_room', 'is_open_host_video_when_join'),
  ...all(integer, 'is_open_participant_video_when_join', 'participant_join_mute_type'),
  ...all(integer, 'water_mark_mode', 'water_mark_alpha'),
  water_mark_option: anyList,
  is_allow_join_before_host: integer,
});
export type ReservationSettings = TypeOf<typeof ReservationSettings>;

/** The rule of a recurring meeting. The options are used by custom rules. */
export const CycleInfo = record({
  cycle_end: anyList,
  cycle_interval: orElse(integer, 1),
  cycle_custom_type: integer,
  cycle_custom_options: anyList,
});
export type CycleInfo = TypeOf<typeof CycleInfo>;

/** The `status` of a scheduled meeting that is running. */
export const RUNNING = 2;

/** A scheduled meeting. */
export const OrderModel = sparseRecord({
  ...all(text, 'reserve_id', 'operator'),
  theme: name,
  /** Date and time in UTC+8, for example 2024-03-05 09:07:03. */
  start_time: text,
  /** In seconds. */
  duration: integer,
  ...all(text, 'timezone', 'password', 'confid'),
  settings: ReservationSettings,
  ...all(text, 'username', 'usertel', 'accid'),
  status: integer,
  ...all(text, 'share_text', 'hasFocus'),
  cycle_type: integer,
  ...all(text, 'cycle_id', 'cycle_end'),
  cycle_count: integer,
  cycle_info: CycleInfo,
  uuid: text,
});
export type OrderModel = TypeOf<typeof OrderModel>;

/** The scheduled meetings of one day. */
export const OrderMeetDateModel = record({ date: text, list: listOf(OrderModel) });
export type OrderMeetDateModel = TypeOf<typeof OrderMeetDateModel>;

export const Page = record(all(integer, 'page_index', 'page_size', 'page_count', 'page_total'));
export type Page = TypeOf<typeof Page>;

export const OrderMeetRequestModel = record({
  result: integer,
  data: listOf(OrderMeetDateModel),
  page: Page,
});
export type OrderMeetRequestModel = TypeOf<typeof OrderMeetRequestModel>;
