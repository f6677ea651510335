/*
 * Lists, creates, changes, deletes and starts reserved meetings, which are entries in the
 * `reservations` map of the store. A series is a set of separate entries with the same `cycle_id`,
 * and the ones that aren't over are collected anew whenever they are needed. A new reservation and
 * a change of a whole series both go through `reserve`, which writes to the map only after its
 * refusals. The routes that change reservations first call `keepForLateLists`, because the copy
 * has to show the state before the change.
 */
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { occurrences, rescheduleSeries, ruleToStore } from '../../src/api/records/recurrence';
import { CycleInfo, OrderModel, ReservationSettings } from '../../src/api/records/reservation';
import { ResultCode } from '../../src/api/resultCodes';
import { clock } from '../../src/core/clock';
import { admit } from '../admission';
import { account, count, type InputOf, integer, optionalName, optionalText, recordOf, text } from '../input';
import type { MeetingServer } from '../MeetingServer';
import { Refusal } from '../Refusal';
import { invitation } from '../records';
import { requireOwnNumber } from '../rights';
import { findMeeting, freeNumber } from '../rooms';
import { type ApiRequest, route } from '../router';
import type { Reservation, Store, User } from '../Store';
import { isOver, scheduledMeeting, startOf } from '../scheduled';

/**
 * Isn't kept in a reservation: `orderRecord` derives it for each response from the meetings that
 * are running.
 */
enum Status {
  planned = 1,
  running = 2,
}

/**
 * The defaults are text because valibot passes them through `count` too, like values from the
 * query.
 */
const pageFields = { page_index: v.optional(count, '1'), page_size: v.optional(count, '50') };

/**
 * Shared by creating and changing. The fixed shape of `start_time` lets other code take the day
 * from its first ten characters, and `duration` is in seconds, from one minute to one day.
 */
const reservationFields = {
  theme: optionalName,
  start_time: v.pipe(text, v.regex(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)),
  duration: v.pipe(integer, v.minValue(60), v.maxValue(24 * 3600)),
  timezone: v.optional(text, 'Asia/Shanghai'),
  password: v.pipe(optionalText, v.regex(/^\d{0,10}$/)),
  confid: v.pipe(optionalText, v.regex(/^\d*$/)),
  accid: account,
  settings: v.optional(recordOf(ReservationSettings)),
  cycle_type: v.optional(v.pipe(integer, v.minValue(0), v.maxValue(5)), 0),
  cycle_id: optionalText,
  cycle_info: v.optional(recordOf(CycleInfo)),
};

const byStart = (a: Reservation, b: Reservation) => startOf(a) - startOf(b);

const DEFAULT_SETTINGS: ReservationSettings = {
  is_enable_waiting_room: 0,
  is_open_host_video_when_join: 0,
  is_open_participant_video_when_join: 0,
  participant_join_mute_type: 0,
  water_mark_mode: 0,
  is_allow_join_before_host: 1,
};

/**
 * Pages count from 1: page 2 with size 50 has the rows 50 to 99. A page after the last one is
 * empty.
 */
const pageOf = (rows: Reservation[], { page_index, page_size }: { page_index: number; page_size: number }) =>
  rows.slice((page_index - 1) * page_size, page_index * page_size);

const LATE_LIST_MS = 20_000;

/** Stores a copy of the reservations for the variant `lateLists`, before they are changed. */
function keepForLateLists({ store, variants }: MeetingServer) {
  if (!variants.has('lateLists')) return;
  const until = clock.now() + LATE_LIST_MS;
  // The copy has to be deep, since a change of a single meeting modifies the stored object itself.
  store.formerReservations.push({ until, reservations: structuredClone(store.reservations) });
}

/** Returns the reservations that the lists show. With the variant `lateLists` they are out of date. */
function listedReservations({ store, variants }: MeetingServer): Pick<Store, 'reservations'> {
  // Finds the oldest copy that hasn't expired. After changes at 0 s and 15 s, a list at 18 s shows
  // the state before the first change, at 22 s the state before the second, and from 35 s on the
  // current one.
  const former = store.formerReservations.find(({ until }) => until > clock.now());
  return (variants.has('lateLists') && former) || store;
}

/**
 * The key in the map and `reserve_id` have to stay equal, so the entry is removed under its old id
 * before the id changes. The object remains the same, and callers that hold it see the new id.
 */
function changeId({ reservations }: Store, reservation: Reservation, id: string = randomUUID()) {
  reservations.delete(reservation.reserve_id);
  reservation.reserve_id = id;
  reservations.set(id, reservation);
}

/** Returns the meetings of a series that aren't over, the next one first. */
const seriesOf = ({ reservations }: Pick<Store, 'reservations'>, cycle: string) =>
  [...reservations.values()].filter((one) => one.cycle_id === cycle && !isOver(one)).sort(byStart);

const orderRecord = (
  { url, store }: MeetingServer,
  reservation: Reservation,
  reservations: Pick<Store, 'reservations'> = store,
) => {
  // Lists pass their own, possibly outdated reservations, so that the count and the end fit the
  // other rows. Finished meetings don't count: a series of 5 with 2 over has a `cycle_count` of 3.
  // A single meeting has 0 and no end.
  const series = reservation.cycle_id ? seriesOf(reservations, reservation.cycle_id) : [];
  return OrderModel.write({
    ...reservation,
    status: store.meetings.has(reservation.uuid) ? Status.running : Status.planned,
    share_text: invitation(url, reservation),
    cycle_count: series.length,
    cycle_end: series[series.length - 1]?.start_time,
  });
};

/** Excludes the day of this meeting from its series, so that a change of the series doesn't add the meeting again. */
function excludeDay({ excludedDays }: Store, { cycle_id, start_time }: Reservation) {
  if (cycle_id) excludedDays.set(cycle_id, [...(excludedDays.get(cycle_id) ?? []), start_time.slice(0, 10)]);
}

/** Creates a reservation, or one for each meeting of a series. They replace the reservations `before`. */
export function reserve(
  store: Store,
  user: User,
  { theme, confid, ...given }: InputOf<typeof reservationFields>,
  before: readonly Reservation[] = [],
) {
  const [first] = before;
  requireOwnNumber(store, user, confid);
  // A `cycle_type` of 0 means a single meeting, whose `cycle_id` is empty even if the request has
  // one. A changed series keeps its id, and a new one gets a random id.
  const cycle_id = given.cycle_type ? given.cycle_id || randomUUID() : '';
  const { meetings, excludedDays } = first
    ? rescheduleSeries(given, before, store.excludedDays.get(cycle_id) ?? [])
    : { meetings: occurrences(given), excludedDays: [] };
  if (!meetings.length) throw new Refusal(303060, '循环周期内没有会议');
  // All meetings of a series share one number: the requested one, else the one they had before,
  // else a free one.
  const meetingNumber = confid || first?.confid || freeNumber(store);
  // Old and new meetings are paired by position, not by date. If 3 meetings become 5, the first 3
  // keep their ids and the last 2 get new ones.
  const planned = meetings.map(
    (start_time, index): Reservation => ({
      ...given,
      start_time,
      theme: theme || `${user.username}的会议`,
      operator: String(user.id),
      username: user.username,
      usertel: user.utel,
      settings: { ...DEFAULT_SETTINGS, ...given.settings },
      confid: meetingNumber,
      cycle_id,
      cycle_info: ruleToStore(given),
      // meetings that existed before keep their ids
      reserve_id: before[index]?.reserve_id ?? randomUUID(),
      uuid: before[index]?.uuid ?? randomUUID(),
    }),
  );
  // This has to come before the writes below, so that a refused request leaves the stored series
  // as it was.
  if (isOver(planned[0]!)) throw new Refusal(303063, '开始时间不能早于当前时间');
  store.excludedDays.set(cycle_id, excludedDays);
  for (const reservation of planned) store.reservations.set(reservation.reserve_id, reservation);
  return planned[0]!;
}

/**
 * Returns a reservation of this user. A request for a whole series also has its `cycle_id`, and is rejected if the
 * meeting no longer belongs to that series.
 */
function requireOwnReservation({ server, user }: ApiRequest<unknown>, id = '', cycle_id = ''): Reservation {
  const reservation = server.store.reservations.get(id);
  if (!reservation) throw new Refusal(303061, '预约会议不存在');
  // `operator` holds the user id as text, hence the conversion.
  if (reservation.operator !== String(user.id))
    throw new Refusal(ResultCode.denied, '只能操作自己预约的会议');
  if (cycle_id && cycle_id !== reservation.cycle_id) throw new Refusal(303061, '该会议已不在周期中');
  return reservation;
}

export const reservationRoutes = [
  // the list has only the next meeting of each series
  route('GET /cc/v1/reserve/list', pageFields, ({ server, user, input }) => {
    const { page_index, page_size } = input;
    const seen = new Set<string>();
    const listed = listedReservations(server);
    // The order of these steps matters: only after sorting is the first meeting seen of a series
    // its earliest. A meeting past its end stays listed while it is still running.
    const own = [...listed.reservations.values()]
      .filter((one) => one.operator === String(user.id))
      .filter((one) => !isOver(one) || server.store.meetings.has(one.uuid))
      .sort(byStart)
      .filter(({ cycle_id }) => !cycle_id || (!seen.has(cycle_id) && seen.add(cycle_id)));
    // Grouping by day comes after paging, so a day can continue on the next page. The totals below
    // count rows, not days: 120 rows with size 50 make 3 pages.
    const days = new Map<string, object[]>();
    for (const one of pageOf(own, input)) {
      const date = one.start_time.slice(0, 10);
      days.set(date, [...(days.get(date) ?? []), orderRecord(server, one, listed)]);
    }
    return {
      data: [...days].map(([date, list]) => ({ date, list })),
      page: { page_index, page_size, page_count: Math.ceil(own.length / page_size), page_total: own.length },
    };
  }),

  route('GET /cc/v1/reserve/cycle/:cycle/:user', pageFields, ({ server, user, params, input }) => {
    const listed = listedReservations(server);
    // The user comes from the request, not from the path.
    const series = seriesOf(listed, params.cycle ?? '').filter((one) => one.operator === String(user.id));
    // Reversing before paging turns round the whole series, not just the rows of one page.
    if (server.variants.has('reversedSeries')) series.reverse();
    return { data: pageOf(series, input).map((one) => orderRecord(server, one, listed)) };
  }),

  route('POST /cc/v1/reserve', reservationFields, ({ server, user, input }) => {
    keepForLateLists(server);
    return { data: [orderRecord(server, reserve(server.store, user, input))] };
  }),

  // without `cycle_id`, only this meeting of a series is changed, and otherwise all remaining ones
  route('PUT /cc/v1/reserve/:id', reservationFields, (request) => {
    const { server, user, input } = request;
    const before = requireOwnReservation(request, request.params.id, input.cycle_id);
    // A running meeting is stored under the `uuid` of its reservation.
    if (server.store.meetings.has(before.uuid)) throw new Refusal(303062, '会议已开始，无法修改');
    const hasNewId = server.variants.has('newReserveId');
    keepForLateLists(server);
    if (before.cycle_id && !input.cycle_id) {
      requireOwnNumber(server.store, user, input.confid);
      // Has to run before `Object.assign`, which replaces the old `start_time` with the new one.
      excludeDay(server.store, before);
      // Assigned last, so that it overrides the rule in the input and the meeting becomes a single
      // one. Without a requested number it keeps the number of the series.
      const asSingleMeeting = { cycle_type: 0, cycle_info: undefined, confid: input.confid || before.confid };
      Object.assign(before, input, asSingleMeeting);
      if (hasNewId) changeId(server.store, before);
      return { data: [orderRecord(server, before)] };
    }
    const { reservations } = server.store;
    // Meetings that are over aren't included, so changing a series leaves them untouched.
    const previousMeetings = before.cycle_id ? seriesOf(server.store, before.cycle_id) : [before];
    const next = reserve(server.store, user, input, previousMeetings);
    // `reserve` has put new objects under the ids it kept. Where the map still has the old object,
    // the new series has no meeting for it: if 5 meetings become 3, the last 2 are deleted here.
    for (const one of previousMeetings)
      if (reservations.get(one.reserve_id) === one) reservations.delete(one.reserve_id);
    if (hasNewId) changeId(server.store, next);
    return { data: [orderRecord(server, next)] };
  }),

  route('DELETE /cc/v1/reserve/:id', { cycle_id: optionalText }, (request) => {
    const { store, variants } = request.server;
    const { cycle_id } = request.input;
    const reservation = requireOwnReservation(request, request.params.id, cycle_id);
    keepForLateLists(request.server);
    if (!cycle_id) excludeDay(store, reservation);
    for (const one of cycle_id ? seriesOf(store, cycle_id) : [reservation]) {
      store.reservations.delete(one.reserve_id);
    }
    // Read after the deletion, so `next` is the first meeting that remains. It is undefined for a
    // single meeting or when the whole series was deleted.
    const [next] = reservation.cycle_id ? seriesOf(store, reservation.cycle_id) : [];
    const wasNext = next && startOf(reservation) < startOf(next);
    // With this variant, the id of the deleted meeting then stands for the next one of the series.
    if (wasNext && variants.has('reusedReserveId')) changeId(store, next, reservation.reserve_id);
  }),

  // starts a scheduled meeting; if it is running already, the response has only its number
  route('POST /cc/v1/conferences/reserve', { reserve_id: text }, (request) => {
    const reservation = requireOwnReservation(request, request.input.reserve_id);
    const { store } = request.server;
    // The search is by number, which the meetings of a series share.
    if (findMeeting(store, reservation.confid)) return { data: [{ confid: reservation.confid }] };
    return admit(request, scheduledMeeting(store, reservation), '');
  }),
];
