/**
 * Does nothing while it is still at work on the same thing, its first argument if it takes any: who presses a button
 * twice has asked once.
 */
export function ignoreWhileBusy<Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) {
  const underWay = new Set<unknown>();
  return async (...args: Args) => {
    const thing = work.length ? args[0] : undefined;
    if (underWay.has(thing)) return;
    underWay.add(thing);
    try {
      await work(...args);
    } finally {
      underWay.delete(thing);
    }
  };
}
