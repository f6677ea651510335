import { formatToNormal } from '../core/dates';
import { deleteLocalCalendar, getLocalCalendar, setLocalCalendar } from '../core/localLists';
import { type InTurn, queue } from '../core/queue';
import { application } from '../host/channels';
import { showNotice } from '../ui/overlays/notice';
import { requestPermission } from './permission';

interface Appointment {
  theme: string;
  confid: string;
  start: Date;
  end: Date;
}

/** False in a browser without a host app. */
export const hasCalendar = () => application.supports('createLocalCalendarEvent');

/** Whether this application has put the reservation into the device's calendar. */
export const isInCalendar = (reservation: string) => reservation in getLocalCalendar();

const queueByReservation = new Map<string, InTurn>();

/**
 * Runs the calls for one reservation in order. Otherwise the entry of a cancelled meeting would stay in the calendar if
 * the host app created it after the removal.
 */
function inTurn(reservation: string, work: () => Promise<void>): Promise<void> {
  const run = queueByReservation.get(reservation) ?? queue();
  queueByReservation.set(reservation, run);
  return run(work);
}

/** Creates the entry or updates it. Returns its id, or `null` if it isn't in the calendar. */
async function write(reservation: string, { theme, confid, start, end }: Appointment) {
  // The user may have withdrawn the permission since the last change.
  if (!(await requestPermission('calendar'))) return null;
  const event = { theme, confid, startDate: formatToNormal(start), endDate: formatToNormal(end) };
  const calendarid = getLocalCalendar()[reservation];
  const updated =
    calendarid && (await application.call('updateLocalCalendarEvent', { ...event, calendarid }));
  // There is nothing to update if the user has deleted the entry in the calendar.
  return updated || application.call('createLocalCalendarEvent', event);
}

async function remove(reservation: string) {
  const calendarid = getLocalCalendar()[reservation];
  if (!calendarid) return;
  const answer = await application.call('deleteLocalCalendarEvent', { calendarid }).catch(() => '');
  if (answer === '1') deleteLocalCalendar(reservation);
}

/** Adds a reservation to the device's calendar, or updates its entry. If that fails, a notice says so. */
export const putInCalendar = (reservation: string, appointment: Appointment) =>
  inTurn(reservation, async () => {
    const id = await write(reservation, appointment).catch(() => null);
    if (id) return void setLocalCalendar(id, reservation);
    void showNotice('添加到日历失败', 'fail');
    // An entry with the old time would be wrong.
    await remove(reservation);
  });

/** Removes the reservation's entry from the device's calendar, if it has one. */
export const removeFromCalendar = (reservation: string) => inTurn(reservation, () => remove(reservation));
