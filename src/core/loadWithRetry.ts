import { clock } from './clock';

const RETRY_DELAY_MS = 3000;

/** Loads code without which the application can't continue. Retries until it succeeds. */
export async function loadWithRetry<T>(load: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch {
      await clock.sleep(RETRY_DELAY_MS);
    }
  }
}
