import type { SimulatedTime } from './SimulatedTime';

/** The log of a simulated meeting. Each action and each fault has a name, so that a repetition can leave it out. */
export class SimulationLog {
  readonly lines: string[] = [];
  /** The errors of the application. */
  readonly errors: string[] = [];
  /** The names of all actions and faults that were not left out. */
  readonly happened: string[] = [];
  readonly #counts = new Map<string, number>();

  constructor(
    private readonly time: SimulatedTime,
    private readonly excluded: ReadonlySet<string>,
  ) {}

  write(text: string) {
    this.lines.push(`${(this.time.elapsed() / 1000).toFixed(1).padStart(6)} ${text}`);
  }

  error(text: string) {
    this.errors.push(text);
    this.write(`!!!! ${text}`);
  }

  /** Adds a number to a name that can occur several times. */
  uniqueName(kind: string) {
    const count = (this.#counts.get(kind) ?? 0) + 1;
    this.#counts.set(kind, count);
    return `${kind} ${count}`;
  }

  /** Whether to let the action or fault with this name happen. */
  isIncluded(name: string) {
    const isIncluded = !this.excluded.has(name);
    if (isIncluded) this.happened.push(name);
    return isIncluded;
  }
}
