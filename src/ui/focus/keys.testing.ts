import { userEvent } from 'vitest/browser';
import { look } from './scopes';

/** Keys of a remote control or a keyboard, by somebody who looks before each Enter. */
export async function press(keys: string) {
  for (const next of keys.split(/(?=\{Enter)/)) {
    if (next.startsWith('{Enter')) look();
    await userEvent.keyboard(next);
  }
}
