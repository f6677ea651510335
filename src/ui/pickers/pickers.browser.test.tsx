import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clock } from '../../core/clock';
import { DeviceClass, deviceClass, watchScreen } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { Layers } from '../above/Layers';
import { Scope } from '../focus/Scope';
import { steerFocus } from '../focus/steerFocus';
import '../theme.css';
import { showTvTimePick } from './DatePickOnlyTime';
import { showEditTimeSelect } from './EditTimeSelectPage';

let root: HTMLElement;
let life: AbortController;

beforeEach(() => {
  deviceClass.value = DeviceClass.tv;
  watchScreen();
  life = new AbortController();
  root = document.body.appendChild(document.createElement('div'));
  render(
    <>
      <Scope>
        <button type="button">开始</button>
      </Scope>
      <Layers />
    </>,
    root,
  );
  steerFocus(life.signal);
});
afterEach(() => {
  clock.use();
  life.abort();
  render(null, root);
  root.remove();
});

const press = (keys: string) => userEvent.keyboard(keys);
const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
const shown = () =>
  [...root.querySelectorAll('[role=spinbutton]')]
    .map((wheel) => wheel.getAttribute('aria-valuetext'))
    .join(' ');

test('a remote control plans the start of a meeting', async () => {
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

test('a duration is never 0, and 取消 lies left of the wheels', async () => {
  const duration = showTvTimePick(62);
  await expect.poll(focused).toBe('时');
  await press('{ArrowUp}{ArrowRight}{ArrowUp}{ArrowUp}');
  expect(shown()).toBe('0 01');
  await press('{ArrowDown}{ArrowLeft}{ArrowLeft}');
  expect(focused()).toBe('取消');
  await press('{Enter}');
  expect(await duration).toBeUndefined();
});
