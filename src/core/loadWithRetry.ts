import { clock } from './clock';

const RETRY_DELAY_MS = 3000;

/** Loads code that is needed for certain, at the latest when there is a network again. */
export async function loadWithRetry<T>(load: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch {
      await clock.sleep(RETRY_DELAY_MS);
    }
  }
}
