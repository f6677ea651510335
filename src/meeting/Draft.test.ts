import { afterEach, beforeEach, expect, test } from 'vitest';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { Draft } from './Draft';

let time: TestTime;
let draft: Draft;
const sent: string[] = [];
beforeEach(() => {
  time = new TestTime();
  draft = new Draft();
  sent.length = 0;
});
afterEach(() => clock.use());

function type(text: string, receiver = 'A') {
  draft.text.value += text;
  draft.writtenFor(receiver);
}
const press = (receiver = 'A', post = async (text: string) => sent.push(`${receiver}:${text}`) > 0) =>
  draft.press(receiver, post);

test('words go at once to whom they were written for, to somebody else only when pressed again', async () => {
  type('一');
  expect(press()).toBe(true);
  await time.advance(600);
  type('二');
  expect([press('B'), press('B')]).toEqual([false, true]);
  expect([sent, draft.text.value]).toEqual([['A:一'], '二']);
  await time.advance(600);
  press('B');
  await time.advance(600);
  type('三', 'A');
  type('四', 'B');
  expect(press('B')).toBe(false);
  await time.advance(600);
  draft.readdress('C');
  expect(press('C')).toBe(true);
  expect(sent).toEqual(['A:一', 'B:二', 'C:三四']);
});

test('a second press comes by mistake when it comes at once, and keeps what was typed since', async () => {
  type('一');
  press();
  type('二');
  press();
  expect([sent, draft.text.value]).toEqual([['A:一'], '二']);
});

test('what could not be sent comes back in front of what was typed since, for whom it was written', async () => {
  let fail = (_: boolean) => {};
  type('一');
  press('A', () => new Promise((done) => (fail = done)));
  type('二', 'B');
  fail(false);
  await time.advance(600);
  expect(draft.text.value).toBe('一\n二');
  expect(press('B')).toBe(false);
});
