import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { waitFor } from './waitFor';

test('returns undefined if the value changes right after the abort', async () => {
  const abortController = new AbortController();
  const isOpen = signal(false);
  const waiting = waitFor(() => isOpen.value, 10_000, abortController.signal);
  abortController.abort();
  isOpen.value = true;
  expect(await waiting).toBeUndefined();
});
