import { signal } from '@preact/signals';
import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { ErrorBoundary } from './ErrorBoundary';

test('renders a view again if it fails after 1 s, and removes it if it fails earlier', async () => {
  const onError = vi.fn();
  window.addEventListener('error', onError);
  vi.spyOn(console, 'error').mockReturnValue(); // Vitest prints errors that have a listener
  const time = new TestTime();
  const failures = signal(0);
  let thrown = 0;
  const View = () => {
    if (failures.value > thrown) {
      thrown++;
      throw new Error('render failed');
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
  await expect.poll(() => thrown).toBe(1);
  await expect.poll(() => root.textContent).toBe('here');
  expect(giveUp).not.toHaveBeenCalled();
  failures.value = 2;
  await expect.poll(() => root.textContent).toBe('');
  expect(giveUp).toHaveBeenCalledOnce();
  expect(onError).toHaveBeenCalledTimes(2);
  clock.use();
});
