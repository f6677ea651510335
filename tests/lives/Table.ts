import type { Dice } from './Dice';

/** What could happen, and has done nothing yet in this process: nobody would miss it if it broke. */
export const idle = new Set<string>();

/** What can happen, each row as often as its weight is of all. */
export class Table<Row extends { weight: number }> {
  readonly #rows: [name: string, row: Row][];

  constructor(name: string, rows: Record<string, Row>) {
    this.#rows = Object.entries(rows).flatMap(([key, row]) =>
      Array<[string, Row]>(row.weight).fill([`${name} ${key}`, row]),
    );
    for (const [key] of this.#rows) idle.add(key);
  }

  /** Has one of them `happen`, which answers what has. */
  draw(dice: Dice, happen: (row: Row) => string | undefined): string | undefined {
    const [name, row] = dice.pick(this.#rows);
    const done = happen(row);
    if (done) idle.delete(name);
    return done;
  }
}
