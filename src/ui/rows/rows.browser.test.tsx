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
/** Also what follows from a change, which comes after the next frame. */
const drawn = async () => {
  for (const next of [requestAnimationFrame, requestAnimationFrame, setTimeout])
    await new Promise((done) => next(done));
};
const press = async (name: string) => {
  const button = [...root.querySelectorAll('button')].find((one) => one.textContent?.includes(name));
  button?.click();
  await drawn();
};

test('a switch shows what was asked until that is true, refused or late', async () => {
  const value = signal(false);
  let answer: (accepted: unknown) => void = () => {};
  const ask = () =>
    new Promise((done) => {
      answer = done;
    });
  show(() => <RowSection rows={[{ title: '等候室', switchOn: value.value, switchChange: ask }]} />);
  const isOn = () => root.querySelector('[role=switch]')?.getAttribute('aria-checked') === 'true';
  const answered = async (accepted: unknown, ms: number) => {
    answer(accepted);
    await time.advance(ms);
    await drawn();
    return isOn();
  };

  await press('等候室');
  await time.advance(5000);
  expect(isOn()).toBe(true);
  expect(await answered({ ok: false }, 0)).toBe(false);

  await press('等候室');
  expect(await answered(undefined, 999)).toBe(true);
  value.value = true;
  await drawn();
  expect(await answered(undefined, 1)).toBe(true);

  await press('等候室');
  expect(await answered(undefined, 999)).toBe(false);
  expect(await answered(undefined, 1)).toBe(true);
});

test('one row at a time is open beneath, and none that has gone', async () => {
  const limited = signal(true);
  const row = (title: string) => ({ title, value: '', below: () => <i>{title}的滚轮</i> });
  show(() => <RowSection rows={[row('提醒'), limited.value && row('时长')]} />);
  const open = () => [...root.querySelectorAll('i')].map((wheel) => wheel.textContent).join();
  await press('提醒');
  await press('时长');
  expect(open()).toBe('时长的滚轮');
  limited.value = false;
  await drawn();
  limited.value = true;
  await drawn();
  expect(open()).toBe('');
  await press('提醒');
  await press('提醒');
  expect(open()).toBe('');
});
