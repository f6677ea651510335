import { hostChannel } from '../host/channels';
import type { CalendarEvent, Contact, Permission, PermissionAnswer } from '../host/protocol';
import { store } from './store';

/** How the simulated user responds to each permission request. Tests and the host console change it. */
export const permissions: Record<Permission, PermissionAnswer> = {
  storage: 'granted',
  contacts: 'granted',
  calendar: 'granted',
};

hostChannel('permissions', { request: ({ name }) => permissions[name] });

type CalendarEntry = CalendarEvent & { calendarid: string };
const CALENDAR = 'calendar';

/** Returns the entries of the simulated calendar. */
export const readCalendar = (): CalendarEntry[] => JSON.parse(store.getItem(CALENDAR) ?? '[]');

/** Replaces the entry with this id, or removes it if no new one is given. */
function replace(id: string, ...entry: CalendarEntry[]) {
  const others = readCalendar().filter(({ calendarid }) => calendarid !== id);
  store.setItem(CALENDAR, JSON.stringify([...others, ...entry]));
}

function write(entry: CalendarEntry): string | null {
  if (permissions.calendar !== 'granted') return null;
  replace(entry.calendarid, entry);
  return entry.calendarid;
}

hostChannel('application', {
  createLocalCalendarEvent: (event) => write({ ...event, calendarid: Math.random().toString(36).slice(2) }),
  updateLocalCalendarEvent: (entry) =>
    readCalendar().some(({ calendarid }) => calendarid === entry.calendarid) ? write(entry) : null,
  deleteLocalCalendarEvent({ calendarid }) {
    replace(calendarid);
    return '1';
  },
});

hostChannel('contacts', {
  async getContacts(): Promise<Contact[]> {
    return (await (await fetch('/dev/contacts')).json()).data;
  },
});
