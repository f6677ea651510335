import { type HttpErrorModel, isNetworkError } from '../api/failures';
import type { Outcome } from '../api/operation';
import type { ChatDataModel } from '../api/records/member';
import { anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';

/** How long a message has to come back: what others write may not be heard just then. */
const ECHO_TIMEOUT_MS = 3000;

type Show = (message: ChatDataModel) => void;

interface Sent {
  message: ChatDataModel;
  show: Show;
  isShown: boolean;
  back: AbortController;
}

/**
 * Own messages that have not come back yet. Whatever does was sent, also when the answer was lost and it seemed to fail.
 */
export class Outbox {
  readonly #awaited = new Set<Sent>();

  constructor(private readonly abortSignal: AbortSignal) {}

  /**
   * Answers why it could not be sent, and nothing when it was. `show` gets it once: as it comes back, or as it is here
   * when that takes too long.
   */
  async send(
    message: ChatDataModel,
    post: () => Promise<Outcome<unknown>>,
    show: Show = () => {},
  ): Promise<HttpErrorModel | undefined> {
    const own = { message, show, isShown: false, back: new AbortController() };
    this.#awaited.add(own);
    const outcome = await post();
    const waiting = anySignal(this.abortSignal, own.back.signal);
    if (outcome.ok) {
      const giveUp = () => {
        own.isShown = true;
        show(message);
      };
      clock.after(ECHO_TIMEOUT_MS, giveUp, waiting);
      return undefined;
    }
    // perhaps only the answer was lost
    if (isNetworkError(outcome.error)) await clock.sleep(ECHO_TIMEOUT_MS, waiting);
    return this.#awaited.delete(own) ? outcome.error : undefined;
  }

  /**
   * Takes note of a message that came in, and answers whether it is one of these. Of those with the same words it is one
   * that is in time, if there is one. The service may have changed the words, or put in who the host is.
   */
  matchReceived(message: ChatDataModel): boolean {
    const sent = [...this.#awaited].filter((one) => one.message.sender === message.sender);
    const same = sent.filter((one) => one.message.content?.msg === message.content?.msg);
    const own = same.find(({ isShown }) => !isShown) ?? same[0] ?? sent.find(({ isShown }) => !isShown);
    if (!own) return false;
    this.#awaited.delete(own);
    own.back.abort();
    if (!own.isShown) own.show(message);
    return true;
  }
}
