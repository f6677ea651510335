import { signal } from '@preact/signals';
import { clock } from '../core/clock';

/** Who presses again so soon does it by mistake. */
const FAST = 600;

interface Sent {
  number: number;
  text: string;
  receiver: string;
}

/** What somebody is writing. It goes only to whom the person meant, and comes back when it could not be sent. */
export class Draft {
  readonly text = signal('');
  /** So many messages have not been answered yet. */
  readonly underWay = signal(0);
  /** Those whose names were seen while it was written. */
  readonly #receivers = new Set<string>();
  #pressedAt = Number.NEGATIVE_INFINITY;
  #count = 0;
  /** What has come back, in the order in which it was sent: the text begins with it until somebody changes that. */
  #back: readonly Sent[] = [];
  /** What is to come back as soon as that spoils nothing. */
  #failed: Sent[] = [];
  #isComposing = false;
  #stopWaiting = () => {};

  /** The text has changed while it was to go to this receiver. */
  writtenFor(receiver: string) {
    if (this.text.value) this.#receivers.add(receiver);
    else this.#receivers.clear();
  }

  /** The person has seen to whom it goes, and wants that. */
  readdress(receiver: string) {
    this.#receivers.clear();
    this.writtenFor(receiver);
  }

  /**
   * An input method composes, or has finished. Until then nothing comes back, and a moment longer: the press that ends a
   * composition may be that of 发送, and sends only what was seen.
   */
  composes(now: boolean) {
    this.#stopWaiting();
    if (now) this.#isComposing = true;
    else this.#stopWaiting = clock.after(clock.pause(FAST), () => this.#giveBack());
  }

  /**
   * Sends it; `post` answers whether that went well. Answers false when some of it was written for another receiver:
   * then it is sent when the person presses again.
   */
  press(receiver: string, post: (text: string) => Promise<boolean>): boolean {
    const now = clock.elapsed();
    if (!this.text.value || now - this.#pressedAt < clock.pause(FAST)) return true;
    this.#pressedAt = now;
    const isMeant = [...this.#receivers].every((one) => one === receiver);
    if (isMeant) void this.#send(receiver, post);
    else this.readdress(receiver);
    return isMeant;
  }

  async #send(receiver: string, post: (text: string) => Promise<boolean>) {
    const sent = { number: this.#count++, text: this.text.value, receiver };
    this.text.value = '';
    this.#back = [];
    this.#receivers.clear();
    if (this.#isComposing) this.composes(false); // there is nothing left of that
    this.underWay.value++;
    const isSent = await post(sent.text);
    this.underWay.value--;
    if (isSent) return;
    this.#failed.push(sent);
    if (!this.#isComposing) this.#giveBack();
  }

  #giveBack() {
    this.#isComposing = false;
    for (const sent of this.#failed.splice(0)) {
      this.#takeBack(sent);
      this.writtenFor(sent.receiver);
    }
  }

  #takeBack(sent: Sent) {
    const text = this.text.value;
    const before = this.#back.map((one) => `${one.text}\n`).join('');
    const isThere = `${text}\n`.startsWith(before);
    const rest = isThere ? text.slice(before.length) : text;
    this.#back = [...(isThere ? this.#back : []), sent].sort((one, other) => one.number - other.number);
    this.text.value = [...this.#back.map((one) => one.text), rest].filter(Boolean).join('\n');
  }
}
