import { showAlert } from '../ui/overlays/alerts';
import { whileBusy } from '../ui/overlays/busy';

/** The saved state as text, the same text for equal states. `undefined` if the service doesn't return it. */
type Version = string | undefined;

interface Change {
  /** The version that the user wants to save. */
  own: string;
  /** The version that the service has now. */
  there: Promise<Version>;
  question: { title: string; content: string };
  /** The text of the busy indicator. */
  busy?: string;
}

/**
 * Asks before the user replaces a version of another device that they haven't seen. If the service doesn't return its
 * version, the user can save without a question.
 */
export class OverwriteCheck {
  readonly #seen: Set<Version>;

  /** `initial` is the version that the user began to edit. */
  constructor(initial: string) {
    this.#seen = new Set([undefined, initial]);
  }

  /** Returns whether the user may save. */
  async mayOverwrite({ own, there, question, busy }: Change): Promise<boolean> {
    const now = await whileBusy(there, busy);
    if (!this.#seen.has(now)) {
      if (!(await showAlert({ ...question, confirm: '替换', cancel: '返回' }))) return false;
      this.#seen.add(now);
    }
    // the service may save it, although its response gets lost
    this.#seen.add(own);
    return true;
  }
}
