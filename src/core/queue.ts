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
