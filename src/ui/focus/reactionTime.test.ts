import { expect, test } from 'vitest';
import { TestTime } from '../../core/TestTime';
import {
  handleOtherKey,
  isUnseen,
  markSeen,
  noteChangedAction,
  noteFocus,
  noteStrayLetter,
  shouldIgnoreEnter,
} from './reactionTime';

/** Each case is a sequence of events and pauses in ms. `OK` is an Enter that counts, `-` one that is ignored. */
test.each([
  // another page opens, or closes again
  'page 399 -',
  'page 400 OK',
  'page 400 back 399 -',
  'page key -',
  'page 200 key 199 -',
  'page types OK',
  // the user is still typing for the page behind the new one
  'page 300 letter 300 letter 399 -',
  'page 300 letter 400 OK',
  'page 500 letter 399 -',
  'page 300 letter key -',
  // the focus moves within the page, or the focused control does something else now
  'control 399 -',
  'control 400 OK',
  'control key OK',
  'action 399 -',
  'action key OK',
  // the same on a page that has only just opened
  'page 100 control key 399 -',
  // an arrow key moves the focus; on a new page, it may have been meant for the page behind it
  'control move OK',
  'page 200 move 199 -',
  'page 200 move 200 OK',
  'page 250 move 250 move 250 move OK',
  // an ignored Enter restarts the delay, up to a second in total, or without limit on a control with `data-harm`
  'page 300 - 399 - 301 OK',
  'page 300 - 400 OK',
  'page 300 - 200 key -',
  'control 300 - 200 key OK',
  'harmful control 300 - 399 - 399 - 399 - 400 OK',
  // a busy indicator, then the same control as before
  'busy 5000 - done OK',
  'control 200 busy 199 done -',
  'control 200 busy 200 done OK',
  // a page that has only 返回 while it loads: it stays empty, or gets rows
  'page busy 5000 - key - done OK',
  'page busy 5000 done control 399 -',
])('%s', async (steps) => {
  const time = new TestTime();
  let [page, control, isPending, doesHarm] = [0, 0, false, false];
  const events: Record<string, () => void> = {
    page: () => noteFocus(++page, control),
    back: () => noteFocus(--page, control),
    control: () => noteFocus(page, ++control),
    action: noteChangedAction,
    key: () => handleOtherKey(() => {}),
    letter: noteStrayLetter,
    move: () => handleOtherKey(() => noteFocus(page, ++control)),
    types: markSeen,
    busy() {
      isPending = true;
    },
    done() {
      isPending = false;
      noteFocus(page, control);
    },
    harmful() {
      doesHarm = true;
    },
  };
  noteFocus(page, control);
  await time.advance(10_000);
  const results = [];
  for (const step of steps.split(' ')) {
    if (step === '-' || step === 'OK') results.push(shouldIgnoreEnter({ isPending, doesHarm }) ? '-' : 'OK');
    else results.push(step);
    if (Number(step)) await time.advance(Number(step));
    else events[step]?.();
  }
  expect(results.join(' ')).toBe(steps);
});

test('isUnseen is true for 400 ms after a page has appeared', async () => {
  const time = new TestTime();
  noteFocus('call', 'answer');
  await time.advance(399);
  expect(isUnseen()).toBe(true);
  await time.advance(1);
  expect(isUnseen()).toBe(false);
});
