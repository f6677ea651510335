import { type HttpErrorModel, isPassing } from '../api/failures';
import type { Outcome } from '../api/operation';
import type { ChatDataModel } from '../api/records/member';
import { clock } from '../core/clock';
import { endsWith } from '../core/lifetime';

/** How long a message has to come back: what others write may not be heard just then. */
const ECHO = 3000;

interface Sent {
  message: ChatDataModel;
  isLate: boolean;
  back: AbortController;
}

/**
 * Own messages that have not come back yet. Whatever does was sent, also when the answer was lost and it seemed to fail.
 */
export class Outbox {
  readonly #awaited = new Set<Sent>();

  constructor(
    private readonly life: AbortSignal,
    /** Gets what was sent and has not come back in time. It may come late. */
    private readonly onLate: (message: ChatDataModel) => void = () => {},
  ) {}

  /** Answers why it could not be sent, and nothing when it was. */
  async send(
    message: ChatDataModel,
    post: () => Promise<Outcome<unknown>>,
  ): Promise<HttpErrorModel | undefined> {
    const own = { message, isLate: false, back: new AbortController() };
    this.#awaited.add(own);
    const outcome = await post();
    const waiting = endsWith(this.life, own.back.signal);
    if (outcome.ok) {
      const giveUp = () => {
        own.isLate = true;
        this.onLate(message);
      };
      clock.after(ECHO, giveUp, waiting);
      return undefined;
    }
    // perhaps only the answer was lost
    if (isPassing(outcome.error)) await clock.sleep(ECHO, waiting);
    return this.#awaited.delete(own) ? outcome.error : undefined;
  }

  /**
   * Takes note of a message that came in, and answers whether it is an own one that comes late. Of those with the same
   * words it is one that is in time, if there is one. The service may have put in who the host is.
   */
  heard({ sender, content }: ChatDataModel): boolean {
    const same = [...this.#awaited].filter(
      ({ message }) => sender === message.sender && content?.msg === message.content?.msg,
    );
    const own = same.find(({ isLate }) => !isLate) ?? same[0];
    if (!own) return false;
    this.#awaited.delete(own);
    own.back.abort();
    return own.isLate;
  }
}
