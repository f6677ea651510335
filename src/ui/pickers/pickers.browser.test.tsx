/*
 * Runs the pickers in a real browser, most of them by arrow keys as on a TV. Before each test, the
 * device class is set, a start button is rendered and the focus management begins. Pickers in a
 * sheet open in `Layers` and return a promise, which a test awaits after pressing 确定 or 取消. The
 * calendars and other controls are rendered by `show`, with a signal that holds their value, so
 * that a change renders them again.
 */
import { signal } from '@preact/signals';
import { type ComponentChild, render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clock } from '../../core/clock';
import { DeviceClass, deviceClass, watchScreen } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { press } from '../focus/keys.testing';
import { manageFocus } from '../focus/manageFocus';
import { Scope } from '../focus/Scope';
import { Layers } from '../overlays/Layers';
import '../theme.css';
import { Wheel } from '../moving/Wheel';
import { RowSection } from '../rows/OneRowItem';
import { CalendarSelect } from './CalendarSelect';
import { CustomCalendar } from './CustomCalendar';
import { CycleTimeSelectTool } from './CycleTimeSelectTool';
import { showTvTimePick } from './DatePickOnlyTime';
import { showEditTimeSelect } from './editTimeSelect';

let root: HTMLElement;
/**
 * Made anew for each test, because an aborted signal stays aborted.
 */
let abortController: AbortController;

beforeEach(() => {
  deviceClass.value = DeviceClass.tv;
  watchScreen();
  abortController = new AbortController();
  root = document.body.appendChild(document.createElement('div'));
  show(() => <button type="button">开始</button>);
  manageFocus(abortController.signal);
});
afterEach(() => {
  clock.use();
  abortController.abort();
  render(null, root);
  root.remove();
});

function show(Page: () => ComponentChild) {
  // Removes the old tree first. Otherwise Preact would keep `Scope` and `Layers` with their state
  // from the page before.
  render(null, root);
  render(
    <>
      <Scope>
        <Page />
      </Scope>
      <Layers />
    </>,
    root,
  );
}
/**
 * A wheel is known by its label, a button without one by its text.
 */
const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
/**
 * The values of all wheels from left to right, as assistive technology gets them.
 */
const shown = () =>
  [...root.querySelectorAll('[role=spinbutton]')]
    .map((wheel) => wheel.getAttribute('aria-valuetext'))
    .join(' ');

// April has no 31st, so the day becomes 30, and a key makes that the chosen day. Back in March,
// the 30th at 23:45 is already over, so the earliest start appears: the 31st at 23:30. Hour 22
// would be too early as well and changes nothing.
test('chooses the start of a meeting by arrow keys', async () => {
  new TestTime(new Date(2026, 2, 31, 23, 0).getTime());
  const start = showEditTimeSelect(new Date(2026, 2, 31, 23, 45, 12));
  await expect.poll(focused).toBe('年');
  expect(shown()).toBe('2026年 3月 31日 23时 45分');
  await press('{ArrowRight}{ArrowDown}');
  expect(shown()).toBe('2026年 4月 30日 23时 45分');
  await press('{ArrowUp}{ArrowRight}{ArrowRight}{ArrowUp}');
  expect(shown()).toBe('2026年 3月 31日 23时 30分');
  await press('{ArrowRight}{ArrowRight}');
  expect(focused()).toBe('确定');
  await press('{Enter}');
  expect(await start).toEqual(new Date(2026, 2, 31, 23, 30));
});

// Unlike a key, a tap leaves the chosen parts as they are. At 20:00, 8:15 today is over, so the
// wheels show 20:30, but 8 and 15 are remembered and apply once the 31st is chosen.
test('by touch, the user can choose a time that is over today, and then another day', async () => {
  new TestTime(new Date(2026, 2, 30, 20, 0).getTime());
  void showEditTimeSelect(new Date(2026, 2, 30, 21, 15));
  await expect.poll(shown).toBe('2026年 3月 30日 21时 15分');
  // Compares the whole text, so that 8时 doesn't find 18时.
  const tap = (item: string) =>
    [...root.querySelectorAll('div')].find((one) => one.textContent === item)!.click();
  tap('8时');
  await expect.poll(shown).toBe('2026年 3月 30日 20时 30分');
  tap('31日');
  await expect.poll(shown).toBe('2026年 3月 31日 8时 15分');
  await press('{Escape}');
});

test('确定 returns the items in the middle of wheels that are still turning', async () => {
  new TestTime();
  const duration = showTvTimePick(90);
  await expect.poll(shown).toBe('1 30');
  // The scroll offset grows with the index of the item, so 2 / 1 moves the first wheel from 1 to
  // 2, and 45 / 30 the second one from 30 to 45. Each promise waits for just the first scroll
  // event, so 确定 is clicked without waiting for the wheels to settle.
  const turned = [2, 45].map((next, at) => {
    const wheel = root.querySelectorAll('[role=spinbutton]')[at] as Element;
    wheel.scrollTop *= next / [1, 30][at]!;
    return new Promise((scrolled) => wheel.addEventListener('scroll', scrolled, { once: true }));
  });
  await Promise.all(turned);
  await userEvent.click([...root.querySelectorAll('button')].find((one) => one.textContent === '确定')!);
  expect(await duration).toBe(2 * 60 + 45);
});

// 62 minutes are 1 02. The keys lead to 0 02, then 0 01, and the last one would give 0 00, which
// `durationOf` raises to 1. 取消 returns `undefined` although the wheels were turned.
test('a duration is at least 1 minute, and the left key leads to 取消', async () => {
  const duration = showTvTimePick(62);
  await expect.poll(focused).toBe('时');
  await press('{ArrowUp}{ArrowRight}{ArrowUp}{ArrowUp}');
  expect(shown()).toBe('0 01');
  await press('{ArrowDown}{ArrowLeft}{ArrowLeft}');
  expect(focused()).toBe('取消');
  await press('{Enter}');
  expect(await duration).toBeUndefined();
});

// The hour wheel ends at 23, so 25:30 is shown as 23 30. The signal in the picker keeps 1530,
// since no wheel reports a change.
test('keeps a duration of more than a day if the user turns no wheel', async () => {
  const duration = showTvTimePick(25 * 60 + 30);
  await expect.poll(focused).toBe('时');
  expect(shown()).toBe('23 30');
  await press('{ArrowRight}{ArrowRight}{Enter}');
  expect(await duration).toBe(25 * 60 + 30);
});

// The days above the 20th are before the 18th and thus disabled, as is the button for the previous
// month, so the up key reaches 下个月.
test('a calendar opens on the chosen day, and only allowed days can be chosen', async () => {
  const chosen = signal(new Date(2026, 2, 20, 10));
  show(() => (
    <CustomCalendar
      first={new Date(2026, 2, 18, 10)}
      last={new Date(2026, 3, 2, 8)}
      chosen={chosen.value}
      onChange={(day) => {
        chosen.value = day;
      }}
    />
  ));
  await expect.poll(focused).toBe('20');
  await press('{ArrowUp}');
  expect(focused()).toBe('下个月');
  await press('{Enter}');
  await expect.poll(() => root.textContent).toContain('2026年4月');
  // Leaves out the buttons on pages that are hidden at the moment.
  const open = '[aria-hidden=false] button:enabled';
  await expect.poll(() => [...root.querySelectorAll(open)].map((day) => day.textContent).join()).toBe('1,2');
  (root.querySelector(open) as HTMLElement).click();
  expect(chosen.value).toEqual(new Date(2026, 3, 1));
});

test("the locked day of the month can't be removed", async () => {
  const days = signal([15]);
  show(() => (
    <CalendarSelect
      days={days.value}
      locked={15}
      onChange={(next) => {
        days.value = next;
      }}
    />
  ));
  // 15 is locked and stays, 3 and 1 are added, and the second 3 removes the first: [15], [15, 3],
  // [15, 3, 1], [15, 1].
  for (const day of [15, 3, 1, 3]) {
    root.querySelectorAll('button')[day - 1]?.click();
    // Lets Preact render, because the click handlers hold the days of the last rendering and would
    // otherwise build on an old list.
    await Promise.resolve();
  }
  expect(days.value).toEqual([15, 1]);
});

test('a new unit resets the interval to 1', async () => {
  const values = signal([45, 1]);
  show(() => (
    <CycleTimeSelectTool
      type="frequency"
      values={values.value}
      onChange={(next) => {
        values.value = next;
      }}
    />
  ));
  expect(shown()).toBe('45 天');
  (root.querySelectorAll('[role=spinbutton]')[1] as HTMLElement).focus();
  // The first key changes the unit and gives [1, 2]. The others go to the interval and raise it to
  // 2. 45 wouldn't fit there, as weeks end at 20.
  await press('{ArrowDown}{ArrowLeft}{ArrowDown}');
  expect([shown(), values.value]).toEqual(['2 周', [2, 2]]);
});

test('Enter on a wheel closes the picker below a row and keeps the value', async () => {
  const minutes = signal(0);
  const items = Array.from({ length: 60 }, (_, at) => `${at}`);
  const below = () => (
    <Wheel
      label="分"
      loops
      items={items}
      index={minutes.value}
      onChange={(next) => {
        minutes.value = next;
      }}
    />
  );
  show(() => <RowSection rows={[{ title: '时长', value: `${minutes.value}分`, below }]} />);
  await press('{Enter}{ArrowDown}{ArrowDown}');
  // A key that is held down stops at 0, although the wheel loops, and keeps the focus there. The
  // next single press leaves the wheel for the row.
  await userEvent.keyboard('{ArrowUp>4/}');
  expect([focused(), minutes.value]).toEqual(['分', 0]);
  await press('{ArrowUp}');
  expect([focused(), minutes.value]).toEqual(['时长0分', 0]);
  // The first press leads back into the wheel, the other two turn it to 2.
  await press('{ArrowDown}{ArrowDown}{ArrowDown}{Enter}');
  await expect.poll(focused).toBe('时长2分');
  expect(root.querySelector('[role=spinbutton]')).toBe(null);
});
