/**
 * Wraps a function so that a call does nothing while a previous one with the same first argument is running. So a user who
 * presses a button twice sends one request.
 */
export function ignoreWhileBusy<Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) {
  const running = new Set<unknown>();
  return async (...args: Args) => {
    const key = work.length ? args[0] : undefined;
    if (running.has(key)) return;
    running.add(key);
    try {
      await work(...args);
    } finally {
      running.delete(key);
    }
  };
}
