import { computed, signal } from '@preact/signals';
import type { Consumer } from '../sfu/Consumer';

/** What comes from one other member of the room; `id` is the memid. It stays the same when they go and return. */
export class Peer {
  /** How often the SFU has told that they came and not that they went: it may tell of a return before the end. */
  readonly joinCount = signal(0);
  /** The SFU has this member in the room. */
  readonly present = computed(() => this.joinCount.value > 0);
  readonly audioConsumer = signal<Consumer | undefined>(undefined);
  readonly videoConsumer = signal<Consumer | undefined>(undefined);
  readonly screenConsumer = signal<Consumer | undefined>(undefined);

  constructor(readonly id: string) {}
}
