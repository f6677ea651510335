/*
 * Checks the list in a real browser, because the results depend on layout, scrolling and focus. A
 * test calls `show`, which renders a list in a scroller 400px high and returns the signal that
 * holds its sections. Assigning to that signal changes the list in place, as when members come and
 * go. Scroll events, effects and renders arrive later, so the tests poll or wait for frames before
 * they check what depends on them.
 */
import { type Signal, signal } from '@preact/signals';
import { type ComponentProps, render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { clock } from '../../core/clock';
import { DeviceClass, deviceClass, watchScreen } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { press as keys } from '../focus/keys.testing';
import { manageFocus } from '../focus/manageFocus';
import { Scope } from '../focus/Scope';
import { SectionList } from './SectionList';
import type { Section } from './sections';
import '../theme.css';

let root: HTMLElement;
let abortController: AbortController;
const numbered = (title: string, count: number) => ({
  title,
  items: Array.from({ length: count }, (_, at) => `${title}${at}`),
});

beforeEach(() => {
  deviceClass.value = DeviceClass.tv;
  watchScreen();
  abortController = new AbortController();
  root = document.body.appendChild(document.createElement('div'));
});
afterEach(() => {
  abortController.abort();
  render(null, root);
  root.remove();
});

function show(sections: Section<string>[], props: Partial<ComponentProps<typeof SectionList<string>>> = {}) {
  const shown = signal(sections);
  // `props` comes last, so a test can replace the button rows. Each render spreads the same
  // object, so `row` stays the same function and unchanged rows can be skipped.
  const List = () => (
    <Scope style={{ height: '400px', overflow: 'auto' }}>
      <SectionList sections={shown.value} keyOf={(name) => name} rowHeight={60} row={button} {...props} />
    </Scope>
  );
  render(<List />, root);
  manageFocus(abortController.signal);
  return shown;
}
const button = (name: string) => <button type="button">{name}</button>;
const focused = () => document.activeElement?.textContent;
const press = (key: string, times: number) => keys(`{${key}}`.repeat(times));

test('renders only a few of 5,000 rows, and arrow keys reach all rows and letters', async () => {
  show([numbered('甲', 30), numbered('乙', 4970)], { hasIndexBar: true });
  expect(root.querySelectorAll('li').length).toBeLessThan(60);
  // The focus starts on 甲0, so 40 presses lead to index 40 of the whole list: past the 30 rows of
  // 甲 to 乙10.
  await press('ArrowDown', 40);
  expect(focused()).toBe('乙10');
  await expect.poll(() => root.querySelector('[aria-current=true]')?.textContent).toBe('乙');

  // The right key leads to the letter marked as current, which follows the section at the upper
  // edge, not the focus. Without the poll above, that could still be 甲.
  await press('ArrowRight', 1);
  expect(focused()).toBe('乙');
  await press('ArrowUp', 1);
  await press('Enter', 1);
  await expect.poll(() => root.querySelector('[aria-current=true]')?.textContent).toBe('甲');
  // Enter scrolled the list but left the focus on the letter. The left key then finds the first
  // row below the sticky head.
  await press('ArrowLeft', 1);
  expect(focused()).toBe('甲0');
});

test('renders only a few of 5,000 sections; Enter folds one, and arrow keys skip sticky heads', async () => {
  const all = Array.from({ length: 5000 }, (_, at) => ({
    ...numbered(`组${at}-`, 3),
    key: at,
    count: '（3）',
  }));
  show(all, { canFold: true });
  expect(root.querySelectorAll('section').length).toBeLessThan(20);
  await press('ArrowUp', 1);
  expect(focused()).toBe('组0-（3）');
  await press('Enter', 1);
  // Section 0 is folded to its head, so these presses lead to the head of section 1 and then to
  // its first row.
  await press('ArrowDown', 2);
  expect(focused()).toBe('组1-0');
  // A section takes four presses, three for rows and one for the head, so 40 presses lead ten
  // sections further. The way back takes 42, because it ends two heads higher.
  await press('ArrowDown', 40);
  expect(focused()).toBe('组11-0');
  await press('ArrowUp', 42);
  expect(focused()).toBe('组0-（3）');
});

test('renders its rows while the page is still sliding in from below', async () => {
  Object.assign(root.style, { position: 'fixed', top: '3000px' });
  show([numbered('甲', 3)]);
  // The first render has the rows in any case. The wait lets the effect measure the scroll
  // position, after which rows could disappear.
  for (const next of [requestAnimationFrame, requestAnimationFrame, setTimeout])
    await new Promise((done) => next(done));
  expect(root.querySelectorAll('button').length).toBe(3);
});

test('renders only the row that has changed', async () => {
  const muted = new Map(['甲', '乙', '丙'].map((name) => [name, signal(false)]));
  const rendered: string[] = [];
  const row = (name: string) => {
    rendered.push(name);
    return <p>{muted.get(name)?.value ? '静音' : name}</p>;
  };
  const shown = show([{ items: ['甲', '乙'] }], { row });
  // Forgets the first render, so that only later calls of `row` count.
  rendered.length = 0;
  (muted.get('乙') as Signal<boolean>).value = true;
  await expect.poll(() => root.textContent).toBe('甲静音');
  shown.value = [{ items: ['丙', '甲', '乙'] }];
  await expect.poll(() => root.textContent).toBe('丙甲静音');
  // 甲 is missing although its index changed: its key, item and `row` function are the same.
  expect(rendered).toEqual(['乙', '丙']);
});

test('keeps the visible rows in place when others are added above', async () => {
  const waiting = numbered('等候', 3);
  const here = numbered('会中', 1000);
  const shown = show([waiting, here]);
  const scroller = root.firstElementChild as HTMLElement;
  const seen = () => {
    const { left, bottom } = scroller.getBoundingClientRect();
    return document.elementFromPoint(left + 20, bottom - 20)?.textContent;
  };
  scroller.scrollTop = 9000;
  await expect.poll(seen).toMatch('会中');
  const before = seen();
  shown.value = [{ ...waiting, items: [...waiting.items, '新'] }, here];
  // The browser's scroll anchoring adds the height of the new row to the scroll position.
  await expect.poll(() => scroller.scrollTop).toBeGreaterThan(9000);
  await expect.poll(seen).toBe(before);
  // One row goes and one comes above the visible ones, so the scroll position need not change.
  // Polling at once could pass on the old rows, hence the two frames.
  shown.value = [waiting, { ...here, items: ['新', ...here.items] }];
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  await expect.poll(seen).toBe(before);
});

test('drags a row by mouse, or by touch after a long press, while other rows come and go', async () => {
  const time = new TestTime();
  const moves: unknown[] = [];
  const onMove = (...move: unknown[]) => moves.push(move);
  const pressed: string[] = [];
  const shown = show([{ items: ['甲', '乙', '丙', '丁', '戊'], onMove }], {
    row: (name) => (
      <button type="button" onClick={() => pressed.push(name)}>
        {name}
      </button>
    ),
  });
  const row = (name: string) => [...root.querySelectorAll('li')].find((li) => li.textContent === name);
  let y = 0;
  const point = async (type: string, to: number, pointerType: string, on: EventTarget = window) => {
    // Kept so that the next call can give its target relative to the last position.
    y = to;
    on.dispatchEvent(new PointerEvent(type, { clientX: 20, clientY: y, bubbles: true, pointerType }));
    await new Promise(requestAnimationFrame);
  };
  const take = (name: string, by: string) => {
    const li = row(name) as HTMLElement;
    return point('pointerdown', li.getBoundingClientRect().top + 30, by, li);
  };
  const rowPixels = (row('甲') as HTMLElement).offsetHeight;

  await take('乙', 'mouse');
  await point('pointermove', y + 2 * rowPixels, 'mouse');
  // 乙 is held at the height of index 3. In the new list it has index 2, so dropping it there puts
  // it before 戊, at index 4.
  shown.value = [{ items: ['新', '甲', '乙', '丙', '戊'], onMove }];
  await point('pointermove', y, 'mouse');
  await point('pointerup', y, 'mouse');
  expect(moves).toEqual([['乙', '戊']]);

  await take('戊', 'touch');
  // Moving before the long press is over cancels the drag, so this adds nothing to `moves`.
  await point('pointermove', y - 3 * rowPixels, 'touch');
  await point('pointerup', y, 'touch');
  await take('戊', 'touch');
  // Longer than the 400 ms of a long press. The drag then leads from index 4 to 1, before 甲.
  await time.advance(500);
  await point('pointermove', y - 3 * rowPixels, 'touch');
  await point('pointerup', y, 'touch');
  expect(moves.slice(1)).toEqual([['戊', '甲']]);

  const press = (name: string) =>
    row(name)
      ?.querySelector('button')
      ?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  // The click right after a drag is swallowed, while the one after a plain tap on 丙 counts.
  press('戊');
  await take('丙', 'touch');
  await point('pointerup', y, 'touch');
  press('丙');
  expect(pressed).toEqual(['丙']);
  clock.use();
});

test('on a TV, the focused row stays in view when others are added above', async () => {
  const list = numbered('甲', 20);
  const shown = show([list]);
  await press('ArrowDown', 2);
  const scroller = root.firstElementChild as HTMLElement;
  const bottom = () =>
    document.activeElement!.getBoundingClientRect().bottom - scroller.getBoundingClientRect().bottom;
  while (bottom() < -100) await press('ArrowDown', 1);
  const before = focused();
  // The list must not have scrolled yet, because scroll anchoring would otherwise keep the row in
  // view by itself.
  expect(scroller.scrollTop).toBe(0);
  shown.value = [{ ...list, items: ['新', '又新', ...list.items] }];
  // Waits for the new rows. The checks below would also pass on the old list.
  await expect.poll(() => root.querySelector('li')?.textContent).toBe('新');
  expect(focused()).toBe(before);
  await expect.poll(bottom).toBeLessThan(1);
});
