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

test('sends a text written for another receiver only after a second press', async () => {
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
  await time.advance(600);
  type('五');
  expect(press()).toBe(true);
  expect(sent).toEqual(['A:一', 'B:二', 'C:三四', 'A:五']);
});

test('ignores a double press, and keeps what was typed after the first one', async () => {
  type('一');
  press();
  type('二');
  press();
  expect([sent, draft.text.value]).toEqual([['A:一'], '二']);
});

test.each([
  ['一二三', '一新 一二新 一二三新'],
  ['三一二', '三新 一三新 一二三新'],
])(
  'puts failed texts back before newer ones, in their original order (failed in the order %s)',
  async (order, seen) => {
    const finish: Record<string, (isSent: boolean) => void> = {};
    for (const text of '一二三') {
      type(text);
      press('A', () => new Promise((done) => (finish[text] = done)));
      await time.advance(600);
    }
    type('新', 'B');
    const texts: string[] = [];
    for (const text of order) {
      finish[text]!(false);
      await time.advance(0);
      texts.push(draft.text.value.replaceAll('\n', ''));
    }
    expect(texts.join(' ')).toBe(seen);
    expect(draft.text.value).toBe('一\n二\n三\n新');
    expect(press('B')).toBe(false);
  },
);

test('puts a failed text back only after the input method has finished and its text was sent', async () => {
  type('一');
  press('A', async () => false);
  draft.setComposing(true);
  await time.advance(2000);
  type('er');
  draft.setComposing(false);
  press();
  expect(sent).toEqual(['A:er']);
  await time.advance(600);
  expect(draft.text.value).toBe('一');
});
