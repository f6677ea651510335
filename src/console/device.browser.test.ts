import { h, render } from 'preact';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { application } from '../host/channels';
import { isInCalendar, putInCalendar, removeFromCalendar } from '../platform/calendar';
import { Layers } from '../ui/overlays/Layers';
import { permissions, readCalendar } from './device';
import { store } from './store';

test('creates, updates and removes the calendar entry of a scheduled meeting', async () => {
  userDefault.open(store);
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
  await putInCalendar('R1', meeting); // the user has deleted the entry in the calendar
  expect(readCalendar()).toMatchObject([{ theme: '周会' }, { theme: '周会' }]);
  await removeFromCalendar('R1');
  await removeFromCalendar('unknown');
  expect([isInCalendar('R1'), isInCalendar('R2')]).toEqual([false, true]);
  expect(readCalendar()).toMatchObject([{ theme: '周会' }]);
});

test('removes the entry of a cancelled meeting even if the calendar creates it late', async () => {
  userDefault.open(store);
  const { createLocalCalendarEvent: create } = application.substitutes;
  let respond = () => {};
  const late = new Promise<void>((done) => {
    respond = done;
  });
  application.substitutes.createLocalCalendarEvent = (event) => late.then(() => create!(event));
  const before = readCalendar();
  const meeting = { theme: '周会', confid: '10000001', start: new Date(), end: new Date() };
  const added = putInCalendar('R3', meeting);
  const removed = removeFromCalendar('R3');
  respond();
  await Promise.all([added, removed]);
  expect([isInCalendar('R3'), readCalendar()]).toEqual([false, before]);

  clock.use(new TestTime()); // so that the notice stays
  render(h(Layers, {}), document.body.appendChild(document.createElement('div')));
  application.substitutes.createLocalCalendarEvent = () => null;
  await putInCalendar('R3', meeting);
  expect(isInCalendar('R3')).toBe(false);
  await expect.element(page.getByText('添加到日历失败').first()).toBeVisible();
  application.substitutes.createLocalCalendarEvent = create;
  await putInCalendar('R3', meeting);
  permissions.calendar = 'denied';
  await putInCalendar('R3', { ...meeting, start: new Date(0) });
  permissions.calendar = 'granted';
  expect(readCalendar()).toEqual(before);
  clock.use();
});
