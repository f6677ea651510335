import { signal } from '@preact/signals';
import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { clock } from '../../core/clock';
import { reportError } from '../../core/errors';
import { TestTime } from '../../core/TestTime';
import { ErrorBoundary } from './ErrorBoundary';

vi.mock('../../core/errors', () => ({ reportError: vi.fn() }));

test('a view that had stood is drawn anew after a failure; one that never stood is given up', async () => {
  const time = new TestTime();
  const failures = signal(0);
  let met = 0;
  const View = () => {
    if (failures.value > met) {
      met++;
      throw new Error('cannot be drawn');
    }
    return <p>here</p>;
  };
  const giveUp = vi.fn();
  const root = document.createElement('div');
  render(
    <ErrorBoundary giveUp={giveUp}>
      <View />
    </ErrorBoundary>,
    root,
  );
  await time.advance(1000);
  failures.value = 1;
  await expect.poll(() => met).toBe(1);
  await expect.poll(() => root.textContent).toBe('here');
  expect(giveUp).not.toHaveBeenCalled();
  failures.value = 2;
  await expect.poll(() => root.textContent).toBe('');
  expect(giveUp).toHaveBeenCalledOnce();
  expect(reportError).toHaveBeenCalledTimes(2);
  clock.use();
});
