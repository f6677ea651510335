import type { ReadonlySignal } from '@preact/signals';
import type { Member } from '../../../meeting/Member';
import { seenValue } from '../seenValue';

/**
 * Returns a function for a button that admits everyone who waits. It returns the members whom the user can have seen, so
 * that the button doesn't admit a member who has arrived at the same moment.
 */
export function seenMembers(waiting: ReadonlySignal<readonly Member[]>, abortSignal: AbortSignal) {
  const seen = seenValue(waiting, abortSignal);
  return () => {
    const memids = new Set(seen()?.map(({ memid }) => memid));
    return waiting.peek().filter(({ memid }) => memids.has(memid));
  };
}
