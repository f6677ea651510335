const KEPT_PACKETS = 1024;
const SKIPPED = -1;

/**
 * Assigns sequence numbers without gaps to the packets of one receiver, although some of the producer's packets are
 * skipped.
 */
export class Numbering {
  #numbers = new Float64Array(KEPT_PACKETS).fill(SKIPPED);
  #highest = Number.NEGATIVE_INFINITY;

  /** `next` is the first sequence number that is assigned. */
  constructor(private next: number) {}

  /** Returns the sequence number for the producer's packet `index`, or `undefined` if it is skipped or too old. */
  assign(index: number, isForwarded: boolean): number | undefined {
    if (index - this.#highest > KEPT_PACKETS) this.#highest = index - 1;
    // missing packets may still arrive, so each of them gets a number
    while (this.#highest < index - 1) this.#set(++this.#highest, true);
    if (index > this.#highest) this.#set(++this.#highest, isForwarded);
    if (!isForwarded || index <= this.#highest - KEPT_PACKETS) return undefined;
    const number = this.#numbers[index % KEPT_PACKETS]!;
    return number === SKIPPED ? undefined : number;
  }

  /** Returns the index of the producer's packet that was sent with this 16-bit sequence number. */
  sourceOf(sequence: number): number | undefined {
    for (let index = this.#highest; index > this.#highest - KEPT_PACKETS && index >= 0; index--) {
      const number = this.#numbers[index % KEPT_PACKETS]!;
      if (number !== SKIPPED && (number & 0xffff) === sequence) return index;
    }
    return undefined;
  }

  #set(index: number, isForwarded: boolean) {
    this.#numbers[index % KEPT_PACKETS] = isForwarded ? this.next++ : SKIPPED;
  }
}
