import { userEvent } from 'vitest/browser';
import { look } from './scopes';

/** Presses keys like a user who looks at the page before each Enter and each Escape. */
export async function press(keys: string) {
  for (const next of keys.split(/(?=\{(?:Enter|Escape))/)) {
    if (/^\{(Enter|Escape)/.test(next)) look();
    await userEvent.keyboard(next);
  }
}
