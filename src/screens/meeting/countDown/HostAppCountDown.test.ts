import { afterEach, beforeEach, expect, test } from 'vitest';
import { clock } from '../../../core/clock';
import { TestTime } from '../../../core/TestTime';
import { HostAppCountDown } from './HostAppCountDown';

let time: TestTime;
beforeEach(() => {
  time = new TestTime();
});
afterEach(() => clock.use());

test("counts the overtime of the host app only while it isn't paused", async () => {
  const abortController = new AbortController();
  const { state, initCountDown } = new HostAppCountDown(
    { state: '2', timeOutCount: '65' },
    abortController.signal,
  );
  await time.advance(2000);
  expect(state.value).toEqual({ isOver: true, isPaused: false, seconds: 67 });
  initCountDown({ state: '3' });
  await time.advance(5000);
  initCountDown({ timeOutCount: '1' });
  initCountDown('{"state":"0"}');
  expect(state.value).toEqual({ isOver: true, isPaused: true, seconds: 67 });
  initCountDown({ state: '2' });
  await time.advance(1000);
  expect(state.value.seconds).toBe(68);
  initCountDown({ state: 'later' });
  expect(state.value).toEqual({ isOver: false, isPaused: false, seconds: 68 });
  abortController.abort();
  expect(time.waiting).toBe(0);
});
