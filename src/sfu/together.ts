import type { InTurn } from '../core/queue';

/** Makes one piece of work of everything that is asked for, one by one, until its turn has come. */
export function together<Item, Result>(inTurn: InTurn, work: (items: Item[]) => Promise<Result[]>) {
  let next: { items: Item[]; results: Promise<Result[]> } | undefined;

  function begin() {
    const items: Item[] = [];
    const results = inTurn(() => {
      next = undefined;
      return work(items);
    });
    return { items, results };
  }

  return async (item: Item): Promise<Result> => {
    next ??= begin();
    const { items, results } = next;
    const index = items.push(item) - 1;
    return (await results)[index]!;
  };
}
