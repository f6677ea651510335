import { expect, test } from 'vitest';
import { userDefault } from '../core/UserDefault';
import { application } from '../host/channels';
import { isInCalendar, putInCalendar, removeFromCalendar } from '../platform/calendar';
import { permissions, readCalendar, storeOfAddress } from './device';

test("a reservation has one entry in the device's calendar, which follows it", async () => {
  userDefault.open(storeOfAddress());
  const [start, end] = [new Date(2026, 2, 5, 9, 7), new Date(2026, 2, 5, 9, 37)];
  const meeting = { theme: '周会', confid: '10000001', start, end };
  permissions.calendar = 'denied';
  await putInCalendar('R1', meeting);
  expect([isInCalendar('R1'), readCalendar()]).toEqual([false, []]);

  permissions.calendar = 'granted';
  await putInCalendar('R1', meeting);
  await putInCalendar('R2', meeting);
  await putInCalendar('R1', { ...meeting, theme: '例会' });
  expect(readCalendar()).toMatchObject([
    { theme: '周会' },
    { theme: '例会', confid: '10000001', startDate: '2026-03-05 09:07:00', endDate: '2026-03-05 09:37:00' },
  ]);

  const entries = readCalendar();
  application.call('deleteLocalCalendarEvent', { calendarid: entries[1]!.calendarid });
  await putInCalendar('R1', meeting); // people had removed it by themselves
  expect(readCalendar()).toMatchObject([{ theme: '周会' }, { theme: '周会' }]);
  await removeFromCalendar('R1');
  await removeFromCalendar('unknown');
  expect([isInCalendar('R1'), isInCalendar('R2')]).toEqual([false, true]);
  expect(readCalendar()).toMatchObject([{ theme: '周会' }]);
});
