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
  const rendered: number[] = [];
  const row = (message: number) => {
    rendered.push(message);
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
    rendered,
    addMessages: async (...more: number[]) => {
      messages.value = [...messages.value, ...more];
      await frames(2);
    },
    /** Returns the message at the upper or lower edge of the list. */
    messageAt: (edge: 'top' | 'bottom') => {
      const box = scroller.getBoundingClientRect();
      return document.elementFromPoint(box.left + 5, edge === 'top' ? box.top + 2 : box.bottom - 2)
        ?.textContent;
    },
  };
}

test('opens at the end of 10,000 messages and stays there, and renders only a new message', async () => {
  const { rendered, addMessages, messageAt } = show(10_000);
  expect(messageAt('bottom')).toBe('9999');
  expect(rendered.length).toBeLessThan(60);
  await frames(3);
  rendered.length = 0;
  await addMessages(10_000);
  expect(messageAt('bottom')).toBe('10000');
  expect(rendered).toEqual([10_000]);
});

test('keeps the position of a user who has scrolled up, until they send a message', async () => {
  const { scroller, addMessages, messageAt } = show(1000);
  for (let step = 0; step < 60; step++) {
    const before = messageAt('top');
    scroller.scrollBy(0, -300);
    await frames(2);
    expect(Number(messageAt('top'))).toBeLessThan(Number(before));
    expect(Number(messageAt('top'))).toBeGreaterThan(Number(before) - 11);
  }
  const before = [messageAt('top'), messageAt('bottom')];
  for (let message = 1000; message < 1060; message++) await addMessages(message);
  expect([messageAt('top'), messageAt('bottom')]).toEqual(before);
  await addMessages(-1, 1060);
  expect(messageAt('bottom')).toBe('1060');
});
