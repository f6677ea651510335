import type { SeededRandom } from './SeededRandom';

/** The actions and faults that have not happened in this process yet. If one never happens, it tests nothing. */
export const neverHappened = new Set<string>();

/** A table of actions or faults. The weight of a row is its probability, compared to the others. */
export class WeightedTable<Row extends { weight: number }> {
  readonly #rows: [name: string, row: Row][];

  constructor(name: string, rows: Record<string, Row>) {
    this.#rows = Object.entries(rows).flatMap(([key, row]) =>
      Array<[string, Row]>(row.weight).fill([`${name} ${key}`, row]),
    );
    for (const [key] of this.#rows) neverHappened.add(key);
  }

  /** Picks a row and calls `execute` with it, which returns what has happened, if anything. */
  run(random: SeededRandom, execute: (row: Row) => string | undefined): string | undefined {
    const [name, row] = random.pick(this.#rows);
    const done = execute(row);
    if (done) neverHappened.delete(name);
    return done;
  }
}
