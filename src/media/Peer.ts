import { computed, signal } from '@preact/signals';
import type { Consumer } from '../sfu/Consumer';

/** What the client receives from another member. `id` is the memid. The object stays the same if the member rejoins. */
export class Peer {
  /** Joins minus leaves that the SFU has reported. It may report a rejoin before the leave, so this can be 2. */
  readonly joinCount = signal(0);
  /** The member is in the media room. */
  readonly present = computed(() => this.joinCount.value > 0);
  readonly audioConsumer = signal<Consumer | undefined>(undefined);
  readonly videoConsumer = signal<Consumer | undefined>(undefined);
  readonly screenConsumer = signal<Consumer | undefined>(undefined);

  constructor(readonly id: string) {}
}
