import { showAlert } from '../ui/above/alerts';
import { whileBusy } from '../ui/above/busy';

/** What the service has, written in one way; nothing if that can't be found out. */
type There = string | undefined;

interface Saved {
  own: string;
  there: Promise<There>;
  question: { title: string; content: string };
  /** Of the busy indicator. */
  busy?: string;
}

/**
 * Something that is replaced as a whole when somebody saves. What has come from another device since they began is
 * replaced only if they want that; what can't be found out keeps nobody from saving.
 */
export class Replacing {
  readonly #seen = new Set<There>([undefined]);

  constructor(private readonly begunWith: There | Promise<There>) {}

  /** Whether to put `own` in the place of what is `there` now. */
  async isWanted({ own, there, question, busy }: Saved): Promise<boolean> {
    const [before, now] = await whileBusy(Promise.all([this.begunWith, there]), busy);
    this.#seen.add(before);
    if (!this.#seen.has(now)) {
      if (!(await showAlert({ ...question, confirm: '替换', cancel: '返回' }))) return false;
      this.#seen.add(now);
    }
    this.#seen.add(own); // the answer may get lost
    return true;
  }
}
