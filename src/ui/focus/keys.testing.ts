import { userEvent } from 'vitest/browser';
import { look } from './scopes';

/** Keys of a remote control or a keyboard, by somebody who looks before each Enter and each step back. */
export async function press(keys: string) {
  for (const next of keys.split(/(?=\{(?:Enter|Escape))/)) {
    if (/^\{(Enter|Escape)/.test(next)) look();
    await userEvent.keyboard(next);
  }
}
