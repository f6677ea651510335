import { formatToNormal } from '../core/dates';
import { deleteLocalCalendar, getLocalCalendar, setLocalCalendar } from '../core/localLists';
import { application } from '../host/channels';
import { requestPermission } from './permission';

interface Appointment {
  theme: string;
  confid: string;
  start: Date;
  end: Date;
}

/** Whether the device's calendar has an entry for this reservation. */
export const isInCalendar = (reservation: string) => reservation in getLocalCalendar();

/**
 * Puts a reservation into the device's calendar, or changes its entry. Asks for the permission first: it may have been
 * taken away since.
 */
export async function putInCalendar(reservation: string, { theme, confid, start, end }: Appointment) {
  if (!(await requestPermission('calendar'))) return;
  const event = { theme, confid, startDate: formatToNormal(start), endDate: formatToNormal(end) };
  const calendarid = getLocalCalendar()[reservation];
  const change = () => application.call('updateLocalCalendarEvent', { ...event, calendarid: calendarid! });
  try {
    // one that people have removed from their calendar is made anew
    const id =
      (calendarid && (await change())) || (await application.call('createLocalCalendarEvent', event));
    if (id) setLocalCalendar(id, reservation);
  } catch {
    // the host application has no calendar
  }
}

/** Takes the reservation's entry off the device's calendar, if it has one. */
export async function removeFromCalendar(reservation: string) {
  const calendarid = getLocalCalendar()[reservation];
  if (!calendarid) return;
  const answer = await application.call('deleteLocalCalendarEvent', { calendarid }).catch(() => '');
  if (answer === '1') deleteLocalCalendar(reservation);
}
