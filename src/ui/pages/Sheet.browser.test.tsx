/*
 * Renders a sheet into the real page twice with different actions and hit-tests its buttons, so
 * that the test notices the cover that holds back taps until its animation is over.
 */
import { render } from 'preact';
import { expect, test } from 'vitest';
import '../focus/focus.css';
import '../theme.css';
import { Sheet } from './Sheet';

test('ignores a tap on an action that has just taken the place of another one', async () => {
  const root = document.body.appendChild(document.createElement('div'));
  const show = (...actions: string[]) =>
    render(
      <Sheet page={{ close() {} }} title="李四">
        {actions.map((action) => (
          <button key={action} type="button">
            {action}
          </button>
        ))}
      </Sheet>,
      root,
    );
  const cover = () => root.querySelector('[data-ignores-taps]');
  const isReached = (action: string) => {
    const button = [...root.querySelectorAll('button')].find(({ textContent }) => textContent === action)!;
    const { x, y } = button.getBoundingClientRect();
    // Gives false while something else lies on top of the button, even though the button itself is
    // there.
    return button.contains(document.elementFromPoint(x + 2, y + 2));
  };
  show('设为主讲人');
  expect(isReached('设为主讲人')).toBe(true);
  show('设为主持人', '设为主讲人');
  // The sheet learns of the new button through a MutationObserver and needs another render for the
  // cover, so it isn't there at once.
  await expect.poll(cover).not.toBeNull();
  expect(isReached('设为主持人')).toBe(false);
  cover()!.getAnimations()[0]!.finish();
  await expect.poll(() => isReached('设为主持人')).toBe(true);
  root.remove();
});
