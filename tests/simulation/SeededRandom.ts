import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';

/**
 * A random number generator that is seeded with words. Equal words give equal numbers, independent of other generators.
 */
export class SeededRandom {
  #state = 2166136261;

  constructor(...words: (string | number)[]) {
    for (const letter of words.join(' ')) {
      this.#state = Math.imul(this.#state ^ letter.codePointAt(0)!, 16777619);
    }
  }

  /** Returns a number from 0 to less than 1. */
  next = (): number => {
    this.#state = (this.#state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), 1 | this.#state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };

  /** Returns an integer from 0 to less than `limit`. */
  below = (limit: number) => Math.floor(this.next() * limit);
  pick = <T>(list: readonly T[]): T => list[this.below(list.length)]!;

  /** Picks a key by its probability in percent. Returns `undefined` for the rest of the 100 percent. */
  pickWeighted<Key extends string>(weights: Partial<Record<Key, number>>): Key | undefined {
    let rest = this.next() * 100;
    for (const [key, weight] of Object.entries(weights) as [Key, number][]) {
      rest -= weight;
      if (rest < 0) return key;
    }
    return undefined;
  }
}

/** Replaces all random numbers of this process, including those in ids, by ones that depend on the seed. */
export function seedGlobalRandom(seed: number) {
  const random = new SeededRandom(seed, 'ids');
  Math.random = random.next;
  const randomBytes = (count: number) => Buffer.from(Array.from({ length: count }, () => random.below(256)));
  const randomUUID = () =>
    randomBytes(16)
      .toString('hex')
      .replace(/(.{8})(.{4})(.{4})(.{4})(.{12})/, '$1-$2-$3-$4-$5');
  const randomInt = (from: number, to?: number) =>
    to === undefined ? random.below(from) : from + random.below(to - from);
  Object.assign(crypto, { randomBytes, randomUUID, randomInt });
  syncBuiltinESMExports();
}
