import { signal } from '@preact/signals';
import { type ComponentChild, render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { RowSection } from './OneRowItem';

let root: HTMLElement;
let time: TestTime;

beforeEach(() => {
  time = new TestTime();
  root = document.body.appendChild(document.createElement('div'));
});
afterEach(() => {
  clock.use();
  render(null, root);
  root.remove();
});

const show = (Page: () => ComponentChild) => render(<Page />, root);
/** Waits until Preact has rendered a change and run its effects. */
const rendered = async () => {
  for (const next of [requestAnimationFrame, requestAnimationFrame, setTimeout])
    await new Promise((done) => next(done));
};
const press = async (name: string) => {
  const button = [...root.querySelectorAll('button')].find((one) => one.textContent?.includes(name));
  button?.click();
  await rendered();
};

test('a switch shows the chosen position until `switchOn` has changed, the change is rejected, or 1 s is over', async () => {
  const value = signal(false);
  let respond: (accepted: unknown) => void = () => {};
  const save = () =>
    new Promise((done) => {
      respond = done;
    });
  show(() => <RowSection rows={[{ title: '等候室', switchOn: value.value, switchChange: save }]} />);
  const isOn = () => root.querySelector('[role=switch]')?.getAttribute('aria-checked') === 'true';
  const isOnAfter = async (accepted: unknown, ms: number) => {
    respond(accepted);
    await time.advance(ms);
    await rendered();
    return isOn();
  };

  await press('等候室');
  await time.advance(5000);
  expect(isOn()).toBe(true);
  expect(await isOnAfter({ ok: false }, 0)).toBe(false);

  await press('等候室');
  expect(await isOnAfter(undefined, 999)).toBe(true);
  value.value = true;
  await rendered();
  expect(await isOnAfter(undefined, 1)).toBe(true);

  await press('等候室');
  expect(await isOnAfter(undefined, 999)).toBe(false);
  expect(await isOnAfter(undefined, 1)).toBe(true);
});

test('only one picker is open at a time, and it closes when its row is removed', async () => {
  const limited = signal(true);
  const row = (title: string) => ({ title, value: '', below: () => <i>{title}的滚轮</i> });
  show(() => <RowSection rows={[row('提醒'), limited.value && row('时长')]} />);
  const open = () => [...root.querySelectorAll('i')].map((wheel) => wheel.textContent).join();
  await press('提醒');
  await press('时长');
  expect(open()).toBe('时长的滚轮');
  limited.value = false;
  await rendered();
  limited.value = true;
  await rendered();
  expect(open()).toBe('');
  await press('提醒');
  await press('提醒');
  expect(open()).toBe('');
});
