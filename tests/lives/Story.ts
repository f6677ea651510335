import type { WorldTime } from './WorldTime';

/** What happens in a life. Each deed and each mishap has a name, so that it can be left out when the life is lived again. */
export class Story {
  readonly lines: string[] = [];
  /** What went wrong with the application. */
  readonly wrongs: string[] = [];
  readonly happened: string[] = [];
  readonly #counts = new Map<string, number>();

  constructor(
    private readonly time: WorldTime,
    private readonly without: ReadonlySet<string>,
  ) {}

  tell(text: string) {
    this.lines.push(`${(this.time.elapsed() / 1000).toFixed(1).padStart(6)} ${text}`);
  }

  wrong(text: string) {
    this.wrongs.push(text);
    this.tell(`!!!! ${text}`);
  }

  /** Names one of several things of a kind. */
  name(kind: string) {
    const count = (this.#counts.get(kind) ?? 0) + 1;
    this.#counts.set(kind, count);
    return `${kind} ${count}`;
  }

  /** Whether this is not left out. */
  happens(name: string) {
    const happens = !this.without.has(name);
    if (happens) this.happened.push(name);
    return happens;
  }
}
