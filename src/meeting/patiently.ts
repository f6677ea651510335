import { isPassing } from '../api/failures';
import type { Outcome } from '../api/operation';
import { clock } from '../core/clock';
import { ifWanted } from '../core/lifetime';

/** How long until the service is asked again. */
export const PAUSE = 3000;

/**
 * Asks again, for up to `ms`, as long as there is no answer: who is in a meeting stays there while the network is away.
 * Answers nothing when `life` ends.
 */
export async function patiently<T>(
  life: AbortSignal,
  ms: number,
  ask: () => Promise<Outcome<T>>,
): Promise<Outcome<T> | undefined> {
  const end = clock.elapsed() + ms;
  for (;;) {
    const reply = await ifWanted(life, ask());
    if (!reply || reply.ok || !isPassing(reply.error) || clock.elapsed() >= end) return reply;
    if (!(await clock.sleep(PAUSE, life))) return undefined;
  }
}
