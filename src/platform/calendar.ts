import { formatToNormal } from '../core/dates';
import { deleteLocalCalendar, getLocalCalendar, setLocalCalendar } from '../core/localLists';
import { application } from '../host/channels';

interface Appointment {
  theme: string;
  confid: string;
  start: Date;
  end: Date;
}

/** Whether the device's calendar has an entry for this reservation. */
export const isInCalendar = (reservation: string) => reservation in getLocalCalendar();

/** Puts a reservation into the device's calendar, or changes its entry. */
export async function putInCalendar(reservation: string, { theme, confid, start, end }: Appointment) {
  const event = { theme, confid, startDate: formatToNormal(start), endDate: formatToNormal(end) };
  const calendarid = getLocalCalendar()[reservation];
  const entry = calendarid
    ? application.call('updateLocalCalendarEvent', { ...event, calendarid })
    : application.call('createLocalCalendarEvent', event);
  const id = await entry.catch(() => null);
  if (id) setLocalCalendar(id, reservation);
}

/** Takes the reservation's entry off the device's calendar, if it has one. */
export async function removeFromCalendar(reservation: string) {
  const calendarid = getLocalCalendar()[reservation];
  if (!calendarid) return;
  const answer = await application.call('deleteLocalCalendarEvent', { calendarid }).catch(() => '');
  if (answer === '1') deleteLocalCalendar(reservation);
}
