const REMEMBERED = 1024;
const LEFT_OUT = -1;

/** Numbers the packets that one receiver gets without gaps, although some of the source's are left out. */
export class Numbering {
  #numbers = new Float64Array(REMEMBERED).fill(LEFT_OUT);
  #highest = Number.NEGATIVE_INFINITY;
  #next = 1;

  /** The number for the source's packet `index`, or nothing when it is left out or long past. */
  assign(index: number, wanted: boolean): number | undefined {
    if (index - this.#highest > REMEMBERED) this.#highest = index - 1;
    // What is missing so far may still come and keeps its place.
    while (this.#highest < index - 1) this.#set(++this.#highest, true);
    if (index > this.#highest) this.#set(++this.#highest, wanted);
    if (!wanted || index <= this.#highest - REMEMBERED) return undefined;
    const number = this.#numbers[index % REMEMBERED]!;
    return number === LEFT_OUT ? undefined : number;
  }

  /** Which packet of the source went out with this 16-bit number. */
  sourceOf(sequence: number): number | undefined {
    for (let index = this.#highest; index > this.#highest - REMEMBERED && index >= 0; index--) {
      const number = this.#numbers[index % REMEMBERED]!;
      if (number !== LEFT_OUT && (number & 0xffff) === sequence) return index;
    }
    return undefined;
  }

  #set(index: number, wanted: boolean) {
    this.#numbers[index % REMEMBERED] = wanted ? this.#next++ : LEFT_OUT;
  }
}
