import { effect, type ReadonlySignal } from '@preact/signals';
import { onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Member } from '../../../meeting/Member';
import { REACTION_MS } from '../../../ui/focus/reactionTime';

/**
 * Returns a function for a button that admits everyone who waits. It returns the members whom the user can have seen, so
 * that the button doesn't admit a member who has arrived at the same moment.
 */
export function seenMembers(waiting: ReadonlySignal<readonly Member[]>, abortSignal: AbortSignal) {
  let seen: ReadonlySet<string> = new Set();
  const stop = effect(() => {
    const shown = new Set(waiting.value.map(({ memid }) => memid));
    const markSeen = () => {
      seen = shown;
    };
    clock.after(clock.pause(REACTION_MS), markSeen, abortSignal);
  });
  onAbort(abortSignal, stop);
  return () => waiting.peek().filter(({ memid }) => seen.has(memid));
}
