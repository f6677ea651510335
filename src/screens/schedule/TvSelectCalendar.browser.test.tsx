import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { DeviceClass, deviceClass, watchScreen } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { Layers } from '../../ui/overlays/Layers';
import '../../ui/theme.css';
import { PageStack } from '../../ui/pages/PageStack';
import routes from './routes';

let root: HTMLElement;
let time: TestTime;

beforeEach(() => {
  time = new TestTime(new Date(2026, 2, 20, 11, 45, 20).getTime());
  deviceClass.value = DeviceClass.tv;
  watchScreen();
  navigation.use(routes);
  navigation.show('/below', () => null);
  root = document.body.appendChild(document.createElement('div'));
  render(
    <>
      <PageStack />
      <Layers />
    </>,
    root,
  );
});
afterEach(() => {
  clock.use();
  render(null, root);
  root.remove();
});

const button = (text: string) =>
  [...root.querySelectorAll('button')].find((one) => one.textContent === text) as HTMLElement;
const shown = () =>
  [...root.querySelectorAll('[role=spinbutton]')]
    .map((wheel) => wheel.getAttribute('aria-valuetext'))
    .join(' ');

/** Opens the page and confirms the day, so that the wheels for the time appear. */
async function openTime(start?: string) {
  const result = navigation.open('/TvSelectCalendar', start);
  await expect.poll(() => button('确定')).toBeDefined();
  button('确定').click();
  await expect.poll(shown).not.toBe('');
  return result;
}

test('the default is the earliest possible time, and follows the clock', async () => {
  const result = openTime();
  await expect.poll(shown).toBe('12 16 下午');
  await time.advance(60_000);
  await expect.poll(shown).toBe('12 17 下午');
  button('确定').click();
  expect(await result).toBe('2026-03-20 12:17:00');
});

test('changing the day or 上午/下午 keeps the time', async () => {
  const result = navigation.open('/TvSelectCalendar', '2026-03-20 12:40:00');
  await expect.poll(() => button('21')).toBeDefined();
  button('21').click();
  button('确定').click();
  await expect.poll(shown).toBe('12 40 下午');
  (root.querySelector('[aria-label=上午或下午]') as HTMLElement).focus();
  await userEvent.keyboard('{ArrowUp}');
  expect(shown()).toBe('12 40 上午');
  button('确定').click();
  expect(await result).toBe('2026-03-21 00:40:00');
});

test('rejects a time that is too early, and stays open', async () => {
  openTime('2026-03-20 12:15:00');
  await expect.poll(shown).toBe('12 15 下午');
  button('确定').click();
  await expect.poll(() => root.textContent).toContain('请选择大于当前30分钟的时间');
  expect(shown()).toBe('12 15 下午');
  navigation.back();
});
