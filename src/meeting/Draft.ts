import { signal } from '@preact/signals';
import { clock } from '../core/clock';

/** A second press within this time is a mistake. */
const DOUBLE_PRESS_MS = 600;

interface SentText {
  number: number;
  text: string;
  receiver: string;
}

/**
 * The chat message that the user is writing. It is sent only to the receiver who was shown while they wrote it. A text
 * that couldn't be sent returns to the input field.
 */
export class Draft {
  readonly text = signal('');
  /** The number of messages that are being sent. */
  readonly pendingCount = signal(0);
  /** The receivers that were shown while the text was written. */
  readonly #receivers = new Set<string>();
  #pressedAt = Number.NEGATIVE_INFINITY;
  #count = 0;
  /**
   * The texts that have returned, in the order in which they were sent. The input begins with them until the user edits
   * them.
   */
  #returned: readonly SentText[] = [];
  /** The texts that will return when the input method has finished. */
  #failed: SentText[] = [];
  #isComposing = false;
  #cancelReturn = () => {};

  /** The user has changed the text while this receiver was shown. */
  writtenFor(receiver: string) {
    if (this.text.value) this.#receivers.add(receiver);
    else this.#receivers.clear();
  }

  /** Whether some of the text was written while this receiver was shown. */
  isWrittenFor = (receiver: string) => this.#receivers.has(receiver);

  /** The user has confirmed this receiver. */
  readdress(receiver: string) {
    this.#receivers.clear();
    this.writtenFor(receiver);
  }

  /**
   * An input method has started or finished a composition. Failed texts don't return during it, nor for a moment
   * afterwards: the press that ends the composition may be that of 发送, and must only send the text that the user saw.
   */
  setComposing(isComposing: boolean) {
    this.#cancelReturn();
    if (isComposing) this.#isComposing = true;
    else this.#cancelReturn = clock.after(clock.pause(DOUBLE_PRESS_MS), () => this.#returnFailed());
  }

  /**
   * Sends the text with `post`, which resolves to whether that succeeded. Returns `false` if some of the text was
   * written for another receiver. Then it is sent when the user presses again.
   */
  press(receiver: string, post: (text: string) => Promise<boolean>): boolean {
    const now = clock.elapsed();
    if (!this.text.value || now - this.#pressedAt < clock.pause(DOUBLE_PRESS_MS)) return true;
    this.#pressedAt = now;
    const isSameReceiver = [...this.#receivers].every((one) => one === receiver);
    if (isSameReceiver) void this.#send(receiver, post);
    else this.readdress(receiver);
    return isSameReceiver;
  }

  async #send(receiver: string, post: (text: string) => Promise<boolean>) {
    const sent = { number: this.#count++, text: this.text.value, receiver };
    this.text.value = '';
    this.#returned = [];
    this.#receivers.clear();
    if (this.#isComposing) this.setComposing(false);
    this.pendingCount.value++;
    const isSent = await post(sent.text);
    this.pendingCount.value--;
    if (isSent) return;
    this.#failed.push(sent);
    if (!this.#isComposing) this.#returnFailed();
  }

  #returnFailed() {
    this.#isComposing = false;
    for (const sent of this.#failed.splice(0)) {
      this.#insert(sent);
      this.writtenFor(sent.receiver);
    }
  }

  /** Puts a failed text before what the user has written since, and after those that were sent earlier. */
  #insert(sent: SentText) {
    const text = this.text.value;
    const returned = this.#returned.map((one) => `${one.text}\n`).join('');
    const isUnchanged = `${text}\n`.startsWith(returned);
    const rest = isUnchanged ? text.slice(returned.length) : text;
    this.#returned = [...(isUnchanged ? this.#returned : []), sent].sort(
      (one, other) => one.number - other.number,
    );
    this.text.value = [...this.#returned.map((one) => one.text), rest].filter(Boolean).join('\n');
  }
}
