import { fromWire } from '../src/core/dates';
import { findMeeting, newMeeting, nowInSeconds } from './rooms';
import type { Meeting, Reservation, Store } from './Store';

export const startOf = ({ start_time }: Reservation) => (fromWire(start_time)?.getTime() ?? 0) / 1000;
export const isOver = (reservation: Reservation) =>
  startOf(reservation) + reservation.duration < nowInSeconds();

/** Creates the meeting of a reservation. */
export function scheduledMeeting(store: Store, reservation: Reservation): Meeting {
  const { uuid, confid, theme, password, accid, settings, operator } = reservation;
  const start_time = startOf(reservation);
  return newMeeting(store.users.get(Number(operator))!, confid, {
    uuid,
    theme,
    password,
    accid,
    settings,
    schedule_type: 1,
    start_time,
    end_time: start_time + reservation.duration,
  });
}

/** Returns the next reservation with this uuid or meeting number. */
const findReservation = ({ reservations }: Store, id: string) =>
  [...reservations.values()]
    .filter(({ uuid, confid }) => uuid === id || confid === id)
    .filter((reservation) => !isOver(reservation))
    .sort((a, b) => startOf(a) - startOf(b))[0];

/** Returns the running or the scheduled meeting with this uuid or meeting number. */
export function findAnyMeeting(store: Store, id: string): Meeting | undefined {
  const running = findMeeting(store, id);
  if (running) return running;
  const reservation = findReservation(store, id);
  return reservation && scheduledMeeting(store, reservation);
}
