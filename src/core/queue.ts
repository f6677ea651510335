import { clock } from './clock';

export type InTurn = <T>(work: () => Promise<T>) => Promise<T>;

/** Returns a function that runs the given tasks one after the other. */
export function queue(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}

/** The same, but a task that takes longer than `ms` doesn't hold up the next one. */
export function impatientQueue(ms: number): InTurn {
  const inTurn = queue();
  return (work) =>
    new Promise((resolve, reject) => {
      void inTurn(async () => {
        const finished = new AbortController();
        work()
          .then(resolve, reject)
          .finally(() => finished.abort());
        await clock.sleep(ms, finished.signal);
      });
    });
}
