import type { SimulatedTime } from './SimulatedTime';

/** What happens in a life. Each deed and each mishap has a name, so that it can be left out when the life is lived again. */
export class SimulationLog {
  readonly lines: string[] = [];
  /** What went wrong with the application. */
  readonly errors: string[] = [];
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

  /** Names one of several things of a kind. */
  uniqueName(kind: string) {
    const count = (this.#counts.get(kind) ?? 0) + 1;
    this.#counts.set(kind, count);
    return `${kind} ${count}`;
  }

  /** Whether this is not left out. */
  isIncluded(name: string) {
    const happens = !this.excluded.has(name);
    if (happens) this.happened.push(name);
    return happens;
  }
}
