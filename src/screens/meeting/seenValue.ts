import { effect, type ReadonlySignal } from '@preact/signals';
import { onAbort } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { REACTION_MS } from '../../ui/focus/reactionTime';

/**
 * Returns a function that returns the value that the user has seen: the previous one if it has changed at this moment.
 * `undefined` if the user can't have seen any value yet.
 */
export function seenValue<T>(value: ReadonlySignal<T>, abortSignal: AbortSignal): () => T | undefined {
  let seen: T | undefined;
  const stop = effect(() => {
    const shown = value.value;
    const markSeen = () => {
      seen = shown;
    };
    clock.after(clock.pause(REACTION_MS), markSeen, abortSignal);
  });
  onAbort(abortSignal, stop);
  return () => seen;
}
