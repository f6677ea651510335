import type { SeededRandom } from './SeededRandom';

/** What could happen, and has done nothing yet in this process: nobody would miss it if it broke. */
export const neverHappened = new Set<string>();

/** What can happen, each row as often as its weight is of all. */
export class WeightedTable<Row extends { weight: number }> {
  readonly #rows: [name: string, row: Row][];

  constructor(name: string, rows: Record<string, Row>) {
    this.#rows = Object.entries(rows).flatMap(([key, row]) =>
      Array<[string, Row]>(row.weight).fill([`${name} ${key}`, row]),
    );
    for (const [key] of this.#rows) neverHappened.add(key);
  }

  /** Has one of them `happen`, which answers what has. */
  run(random: SeededRandom, happen: (row: Row) => string | undefined): string | undefined {
    const [name, row] = random.pick(this.#rows);
    const done = happen(row);
    if (done) neverHappened.delete(name);
    return done;
  }
}
