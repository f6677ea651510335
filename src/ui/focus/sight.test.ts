import { expect, test } from 'vitest';
import { TestTime } from '../../core/TestTime';
import {
  handleOtherKey,
  isUnseen,
  markSeen,
  noteChangedAction,
  noteFocus,
  noteStrayLetter,
  shouldIgnoreOk,
} from './sight';

/** What happens, with milliseconds between, and "-" for an OK that does nothing or "OK" for one that presses. */
test.each([
  // another page, or the one below again
  'page 399 -',
  'page 400 OK',
  'page 400 back 399 -',
  'page key -',
  'page 200 key 199 -',
  'page writes OK',
  // the user is still typing for the page before
  'page 300 letter 300 letter 399 -',
  'page 300 letter 400 OK',
  'page 500 letter 399 -',
  'page 300 letter key -',
  // in the same page another control, or another meaning of it
  'control 399 -',
  'control 400 OK',
  'control key OK',
  'meaning 399 -',
  'meaning key OK',
  // a page that has only just come itself
  'page 100 control key 399 -',
  // a key that leads to another control: it may have been meant for the page before, and is no news itself
  'control move OK',
  'page 200 move 199 -',
  'page 200 move 200 OK',
  'page 250 move 250 move 250 move OK',
  // again and again
  'page 300 - 399 - 301 OK',
  'page 300 - 400 OK',
  'page 300 - 200 key -',
  'control 300 - 200 key OK',
  'harmful control 300 - 399 - 399 - 399 - 400 OK',
  // 请求中..., and after it the same control as before
  'busy 5000 - done OK',
  'control 200 busy 199 done -',
  'control 200 busy 200 done OK',
  // 返回, framed only because the page still loads: it stays empty, or has rows
  'page busy 5000 - key - done OK',
  'page busy 5000 done control 399 -',
])('%s', async (steps) => {
  const time = new TestTime();
  let [page, control, isPending, doesHarm] = [0, 0, false, false];
  const happens: Record<string, () => void> = {
    page: () => noteFocus(++page, control),
    back: () => noteFocus(--page, control),
    control: () => noteFocus(page, ++control),
    meaning: noteChangedAction,
    key: () => handleOtherKey(() => {}),
    letter: noteStrayLetter,
    move: () => handleOtherKey(() => noteFocus(page, ++control)),
    writes: markSeen,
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
  const seen = [];
  for (const step of steps.split(' ')) {
    if (step === '-' || step === 'OK') seen.push(shouldIgnoreOk({ isPending, doesHarm }) ? '-' : 'OK');
    else seen.push(step);
    if (Number(step)) await time.advance(Number(step));
    else happens[step]?.();
  }
  expect(seen.join(' ')).toBe(steps);
});

test('a step back knows whether there was time to read', async () => {
  const time = new TestTime();
  noteFocus('call', 'answer');
  await time.advance(399);
  expect(isUnseen()).toBe(true);
  await time.advance(1);
  expect(isUnseen()).toBe(false);
});
