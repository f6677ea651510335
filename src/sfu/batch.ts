import type { InTurn } from '../core/queue';

/**
 * Combines calls: all items that are passed while earlier work is still running are processed together by one call of
 * `work`. Returns a function that takes one item, and resolves to its result.
 */
export function batch<Item, Result>(inTurn: InTurn, work: (items: Item[]) => Promise<Result[]>) {
  let pending: { items: Item[]; results: Promise<Result[]> } | undefined;

  function start() {
    const items: Item[] = [];
    const results = inTurn(() => {
      pending = undefined;
      return work(items);
    });
    return { items, results };
  }

  return async (item: Item): Promise<Result> => {
    pending ??= start();
    const { items, results } = pending;
    const index = items.push(item) - 1;
    return (await results)[index]!;
  };
}
