export type InTurn = <T>(work: () => Promise<T>) => Promise<T>;

/** Makes a queue: what is given to it runs one after the other, in order. */
export function queue(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}
