import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';

test('x', async () => {
  const url = await commands.startService();
  expect((await fetch(url, { mode: 'no-cors' })).type).toBe('opaque');
  await commands.stopService(url);
});
