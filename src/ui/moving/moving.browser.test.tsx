import { signal } from '@preact/signals';
import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clock } from '../../core/clock';
import { watchScreen } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { PullToRefresh } from '../lists/PullToRefresh';
import { Draggable } from './Draggable';
import { Pager } from './Pager';
import { Slider } from './Slider';
import '../theme.css';
import { Wheel } from './Wheel';

let root: HTMLElement;

beforeEach(() => {
  watchScreen();
  root = document.body.appendChild(document.createElement('div'));
  Object.assign(root.style, { position: 'relative', width: '360px', height: '400px' });
});
afterEach(() => {
  render(null, root);
  root.remove();
});

test('a dragged element stays inside its area and ends in a corner; dragging causes no click', () => {
  const place = signal({ x: 1, y: 1 });
  let pressed = 0;
  render(
    <Draggable position={place} toCorners>
      <button type="button" style={{ width: '80px', height: '80px' }} onClick={() => pressed++}>
        小窗
      </button>
    </Draggable>,
    root,
  );
  const button = root.querySelector('button') as HTMLElement;
  const point = (type: string, x: number, y: number, pointerId = 1) =>
    button.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: x, clientY: y, pointerId }));
  point('pointerdown', 300, 300);
  point('pointermove', -900, 280);
  point('pointermove', 900, 0, 2);
  const { x, y } = place.value;
  expect([x, y > 0.5 && y < 1]).toEqual([0, true]);
  point('pointerup', -900, 280);
  const click = (detail: number, at: HTMLElement = button) =>
    at.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  root.onclick = ({ target }) => target === root && pressed++;
  click(1);
  click(1, root);
  expect([place.value, pressed]).toEqual([{ x: 0, y: 1 }, 0]);
  click(0);
  expect(pressed).toBe(1);

  point('pointerdown', 30, 300);
  point('pointerup', 32, 300);
  click(1);
  expect(pressed).toBe(2);
});

test('a wheel turns by touch, by keys, and when the `index` prop changes', async () => {
  const index = signal(3);
  const Month = () => (
    <Wheel
      label="月"
      items={['1月', '2月', '3月', '4月', '5月', '6月']}
      index={index.value}
      onChange={(next) => {
        index.value = next;
      }}
    />
  );
  render(<Month />, root);
  const wheel = root.querySelector('[role=spinbutton]') as HTMLElement;
  const item = wheel.scrollTop / 3;
  wheel.scrollTop = item;
  await expect.poll(() => wheel.getAttribute('aria-valuetext')).toBe('2月');
  wheel.focus();
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowDown}{ArrowDown}');
  expect(index.value).toBe(2);
  index.value = 5;
  await expect.poll(() => Math.round(wheel.scrollTop / item)).toBe(5);
});

test('a wheel keeps its item if another page covers it while the user is turning it', async () => {
  const time = new TestTime();
  const chosen: number[] = [];
  render(
    <Wheel label="月" items={['1月', '2月', '3月']} index={1} onChange={(at) => chosen.push(at)} />,
    root,
  );
  const wheel = root.querySelector('[role=spinbutton]') as HTMLElement;
  wheel.dispatchEvent(new TouchEvent('touchstart'));
  root.style.display = 'none';
  wheel.dispatchEvent(new TouchEvent('touchend'));
  await time.advance(1000);
  clock.use();
  expect(chosen).toEqual([]);
});

test('a wheel reports its item when the finger has left it, also if the touched item has been removed', async () => {
  const time = new TestTime();
  const days = signal(31);
  const chosen: number[] = [];
  const Day = () => {
    const items = Array.from({ length: days.value }, (_, at) => `${at + 1}日`);
    return <Wheel label="日" items={items} index={days.value - 1} onChange={(at) => chosen.push(at)} />;
  };
  render(<Day />, root);
  const wheel = root.querySelector('[role=spinbutton]') as HTMLElement;
  const touched = wheel.lastElementChild as HTMLElement;
  touched.dispatchEvent(new TouchEvent('touchstart', { bubbles: true }));
  days.value = 28;
  await expect.poll(() => touched.isConnected).toBe(false);
  const hasScrolled = new Promise((scrolled) => wheel.addEventListener('scroll', scrolled, { once: true }));
  wheel.scrollTop = 0;
  await hasScrolled;
  await time.advance(1000);
  expect(chosen).toEqual([]);
  touched.dispatchEvent(new TouchEvent('touchend', { bubbles: true }));
  await time.advance(1000);
  clock.use();
  expect(chosen).toEqual([0]);
});

test('a looping wheel turns past its ends, and then to another item if the parent component chooses that', async () => {
  const index = signal(0);
  const Seconds = () => (
    <Wheel
      label="秒"
      loops
      items={['00', '15', '30', '45']}
      index={index.value}
      onChange={(next) => {
        index.value = next === 2 ? 3 : next;
      }}
    />
  );
  render(<Seconds />, root);
  const wheel = root.querySelector('[role=spinbutton]') as HTMLElement;
  const item = (wheel.firstElementChild as HTMLElement).offsetHeight;
  const start = wheel.scrollTop;
  wheel.scrollTop -= item;
  await expect.poll(() => index.value).toBe(3);
  await expect.poll(() => wheel.scrollTop).toBe(start + 3 * item);
  wheel.scrollTop -= item;
  expect(wheel.scrollTop).toBe(start + 2 * item);
  await expect.poll(() => wheel.scrollTop).toBe(start + 3 * item);
  expect(index.value).toBe(3);
});

test('a slider reports its value when the thumb is released, and keeps it until the `value` prop has changed as well', async () => {
  const time = new TestTime();
  const position = signal(30);
  const reported: number[] = [];
  const Player = () => (
    <Slider
      label="播放位置"
      value={position.value}
      max={65}
      step={10}
      text={String}
      onChange={(to) => reported.push(to)}
    />
  );
  render(<Player />, root);
  const slider = root.querySelector('input') as HTMLInputElement;
  const shown = () => slider.getAttribute('aria-valuetext');
  slider.focus();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}');
  position.value = 31;
  await expect.poll(shown).toBe('40');
  expect(reported).toEqual([]);
  await time.advance(500);
  expect([reported, shown()]).toEqual([[40], '40']);
  position.value = 41;
  await expect.poll(shown).toBe('41');
  await userEvent.keyboard('{ArrowRight>60/}');
  await time.advance(500);
  clock.use();
  expect(reported).toEqual([40, 65]);
});

test('a slider follows its `value` prop again after the user has dragged the thumb back to where it was', async () => {
  const position = signal(0);
  const Player = () => (
    <Slider label="播放位置" value={position.value} max={60} step={1} text={String} onChange={() => {}} />
  );
  render(<Player />, root);
  const slider = root.querySelector('input') as HTMLInputElement;
  await userEvent.dragAndDrop(slider, slider, {
    sourcePosition: { x: 200, y: 5 },
    targetPosition: { x: 0, y: 5 },
  });
  position.value = 10;
  await expect.poll(() => slider.getAttribute('aria-valuetext')).toBe('10');
});

test('a pager turns by keys, renders only the visible page and its neighbours, and keeps its page when it is resized, hidden or has fewer pages', async () => {
  const index = signal(0);
  const count = signal(30);
  const Gallery = () => <Pager label="画廊" count={count.value} index={index} page={(at) => <i>{at}</i>} />;
  render(<Gallery />, root);
  (root.querySelector('section') as HTMLElement).focus();
  await userEvent.keyboard('{ArrowLeft}{ArrowRight}{ArrowRight}');
  expect([...root.querySelectorAll('i')].map((page) => page.textContent)).toEqual(['1', '2', '3']);
  count.value = 2;
  await expect.poll(() => index.value).toBe(1);
  root.style.width = '200px';
  const left = (element: Element | null) => element?.getBoundingClientRect().left;
  await expect.poll(() => left(root.querySelector('[aria-hidden=false]'))).toBe(left(root));

  root.style.display = 'none';
  await new Promise<void>((hidden) => {
    new ResizeObserver(([entry]) => entry?.contentRect.width === 0 && hidden()).observe(root);
  });
  expect(index.value).toBe(1);
});

test('a touch keeps turning a pager while its pages change', async () => {
  const index = signal(0);
  const count = signal(3);
  const speaker = signal('张三');
  const page = (at: number) => <i key={speaker.value}>{at}</i>;
  const Gallery = () => <Pager label="画廊" count={count.value} index={index} page={page} />;
  render(<Gallery />, root);
  await expect.poll(() => root.querySelector('[style*=transform]')).not.toBeNull();
  const touched = root.querySelector('i') as HTMLElement;
  const touch = (type: string, clientX?: number) => {
    const touches = clientX ? [new Touch({ identifier: 1, target: touched, clientX })] : [];
    touched.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }));
  };
  touch('touchstart', 300);
  touch('touchmove', 240);
  count.value = 4;
  speaker.value = '李四';
  await expect.poll(() => touched.isConnected).toBe(false);
  for (const x of [180, 120, 60]) touch('touchmove', x);
  touch('touchend');
  await expect.poll(() => index.value).toBe(1);
  await expect
    .poll(() => {
      index.value = 3;
      return index.value;
    })
    .toBe(3);
});

test('pulling a list down far enough reloads it once and shows the result', async () => {
  let refreshed = 0;
  render(
    <div style={{ height: '200px', overflow: 'auto' }}>
      <PullToRefresh onRefresh={async () => ++refreshed < 2}>
        <p style={{ height: '900px' }}>会议</p>
      </PullToRefresh>
    </div>,
    root,
  );
  const list = root.querySelector('p') as HTMLElement;
  const scroller = root.firstElementChild as HTMLElement;
  const pull = (to: number) => {
    for (const [type, clientY] of Object.entries({ touchstart: 10, touchmove: to, touchend: to })) {
      const touches = type === 'touchend' ? [] : [new Touch({ identifier: 1, target: list, clientY })];
      list.dispatchEvent(new TouchEvent(type, { bubbles: true, touches }));
    }
  };
  pull(60);
  scroller.scrollTop = 50;
  pull(300);
  expect(refreshed).toBe(0);
  scroller.scrollTop = 0;
  pull(300);
  await expect.poll(() => root.textContent).toContain('刷新完成');
  expect(refreshed).toBe(1);
  await expect.poll(() => root.textContent).toBe('会议');
  pull(300);
  await expect.poll(() => root.textContent).toContain('刷新失败');
});

test('a pulled list moves back when the user lets go, also if its content has changed meanwhile', async () => {
  const content = signal(<p>加载中</p>);
  const List = () => <PullToRefresh onRefresh={async () => {}}>{content.value}</PullToRefresh>;
  render(<List />, root);
  const pulled = root.querySelector('p') as HTMLElement;
  const touch = (type: string, clientY?: number) => {
    const touches = clientY ? [new Touch({ identifier: 1, target: pulled, clientY })] : [];
    pulled.dispatchEvent(new TouchEvent(type, { bubbles: true, touches }));
  };
  const height = () => root.querySelector('[role=status]')?.clientHeight;
  touch('touchstart', 10);
  touch('touchmove', 70);
  await expect.poll(height).toBe(30);
  content.value = <ul />;
  await expect.poll(() => pulled.isConnected).toBe(false);
  touch('touchend');
  await expect.poll(height).toBe(0);
});
