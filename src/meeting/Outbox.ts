import { type HttpErrorModel, isNetworkError } from '../api/failures';
import type { Outcome } from '../api/operation';
import type { ChatDataModel } from '../api/records/member';
import { anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';

/** How long to wait until the push channel returns a message that the user has sent. */
const ECHO_TIMEOUT_MS = 3000;

type Show = (message: ChatDataModel) => void;

interface SentMessage {
  message: ChatDataModel;
  show: Show;
  isShown: boolean;
  received: AbortController;
}

/**
 * The user's chat messages that the push channel hasn't returned yet. If it returns one, the message was sent, even if
 * the response to the request was lost.
 */
export class Outbox {
  readonly #awaited = new Set<SentMessage>();

  constructor(private readonly abortSignal: AbortSignal) {}

  /**
   * Sends a message, and returns the error if that failed. `show` is called once: with the message that the push
   * channel returns, or after a timeout with the original.
   */
  async send(
    message: ChatDataModel,
    post: () => Promise<Outcome<unknown>>,
    show: Show = () => {},
  ): Promise<HttpErrorModel | undefined> {
    const sentMessage = { message, show, isShown: false, received: new AbortController() };
    this.#awaited.add(sentMessage);
    const outcome = await post();
    const waiting = anySignal(this.abortSignal, sentMessage.received.signal);
    if (outcome.ok) {
      const showOriginal = () => {
        sentMessage.isShown = true;
        show(message);
      };
      clock.after(ECHO_TIMEOUT_MS, showOriginal, waiting);
      return undefined;
    }
    // perhaps only the response was lost
    if (isNetworkError(outcome.error)) await clock.sleep(ECHO_TIMEOUT_MS, waiting);
    return this.#awaited.delete(sentMessage) ? outcome.error : undefined;
  }

  /**
   * Returns whether a received message is one that the user has sent. If several have the same text, it is the first
   * that isn't shown yet. The service may have changed the text, for example by masking words.
   */
  matchReceived(message: ChatDataModel): boolean {
    const sent = [...this.#awaited].filter((one) => one.message.sender === message.sender);
    const sameText = sent.filter((one) => one.message.content?.msg === message.content?.msg);
    const own =
      sameText.find(({ isShown }) => !isShown) ?? sameText[0] ?? sent.find(({ isShown }) => !isShown);
    if (!own) return false;
    this.#awaited.delete(own);
    own.received.abort();
    if (!own.isShown) own.show(message);
    return true;
  }
}
