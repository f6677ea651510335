import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { waitFor } from './waitFor';

test('what comes just after somebody has stopped waiting is not given to them', async () => {
  const abortController = new AbortController();
  const isOpen = signal(false);
  const waiting = waitFor(() => isOpen.value, 10_000, abortController.signal);
  abortController.abort();
  isOpen.value = true;
  expect(await waiting).toBeUndefined();
});
