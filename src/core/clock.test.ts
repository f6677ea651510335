import { afterEach, expect, test } from 'vitest';
import { clock } from './clock';
import { TestTime } from './TestTime';

afterEach(() => clock.use());

test('runs timers in order, and cancels them when their signal is aborted', async () => {
  const time = new TestTime();
  const owner = new AbortController();
  const seen: string[] = [];
  clock.every(1000, () => seen.push('tick'), owner.signal);
  clock.after(1500, () => seen.push('once'), owner.signal);
  const slept = clock.sleep(60_000, owner.signal);
  await time.advance(2000);
  expect(seen).toEqual(['tick', 'once', 'tick']);
  owner.abort();
  expect(await slept).toBe(false);
  expect(time.waiting).toBe(0);
});
