import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { until } from './waiting';

test('what comes just after somebody has stopped waiting is not given to them', async () => {
  const life = new AbortController();
  const isOpen = signal(false);
  const waiting = until(() => isOpen.value, 10_000, life.signal);
  life.abort();
  isOpen.value = true;
  expect(await waiting).toBeUndefined();
});
