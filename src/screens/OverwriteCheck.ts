import { showAlert } from '../ui/overlays/alerts';
import { whileBusy } from '../ui/overlays/busy';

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
export class OverwriteCheck {
  readonly #seen: Set<There>;

  constructor(begunWith: string) {
    this.#seen = new Set([undefined, begunWith]);
  }

  /** Whether to put `own` in the place of what is `there` now. */
  async mayOverwrite({ own, there, question, busy }: Saved): Promise<boolean> {
    const now = await whileBusy(there, busy);
    if (!this.#seen.has(now)) {
      if (!(await showAlert({ ...question, confirm: '替换', cancel: '返回' }))) return false;
      this.#seen.add(now);
    }
    this.#seen.add(own); // the answer may get lost
    return true;
  }
}
