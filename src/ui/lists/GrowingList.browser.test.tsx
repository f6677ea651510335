import { signal } from '@preact/signals';
import { render } from 'preact';
import { afterEach, expect, test } from 'vitest';
import { watchScreen } from '../../core/screen';
import { GrowingList } from './GrowingList';
import '../theme.css';

let root: HTMLElement;
afterEach(() => {
  render(null, root);
  root.remove();
});

const frames = async (count: number) => {
  for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame);
};

/** Messages of different heights, in a list that is 400 pixels high. */
function show(count: number) {
  const messages = signal(Array.from({ length: count }, (_, at) => at));
  const drawn: number[] = [];
  const row = (message: number) => {
    drawn.push(message);
    return <p style={{ height: `${30 + (message % 7) * 20}px` }}>{message}</p>;
  };
  const Chat = () => (
    <div style={{ display: 'flex', height: '400px' }}>
      <GrowingList label="聊天" items={messages.value} row={row} isOwn={(message) => message < 0} />
    </div>
  );
  watchScreen();
  root = document.body.appendChild(document.createElement('div'));
  render(<Chat />, root);
  const scroller = root.firstElementChild?.firstElementChild as HTMLElement;
  return {
    scroller,
    drawn,
    say: async (...more: number[]) => {
      messages.value = [...messages.value, ...more];
      await frames(2);
    },
    /** Returns the message at the upper or lower edge of the list. */
    seen: (edge: 'top' | 'bottom') => {
      const box = scroller.getBoundingClientRect();
      return document.elementFromPoint(box.left + 5, edge === 'top' ? box.top + 2 : box.bottom - 2)
        ?.textContent;
    },
  };
}

test('opens at the end of 10,000 messages and stays there; only a new message is rendered', async () => {
  const { drawn, say, seen } = show(10_000);
  expect(seen('bottom')).toBe('9999');
  expect(drawn.length).toBeLessThan(60);
  await frames(3);
  drawn.length = 0;
  await say(10_000);
  expect(seen('bottom')).toBe('10000');
  expect(drawn).toEqual([10_000]);
});

test('keeps the position of a user who has scrolled up, until they send a message', async () => {
  const { scroller, say, seen } = show(1000);
  for (let step = 0; step < 60; step++) {
    const before = seen('top');
    scroller.scrollBy(0, -300);
    await frames(2);
    expect(Number(seen('top'))).toBeLessThan(Number(before));
    expect(Number(seen('top'))).toBeGreaterThan(Number(before) - 11);
  }
  const before = [seen('top'), seen('bottom')];
  for (let message = 1000; message < 1060; message++) await say(message);
  expect([seen('top'), seen('bottom')]).toEqual(before);
  await say(-1, 1060);
  expect(seen('bottom')).toBe('1060');
});
