import { signal } from '@preact/signals';
import type { Consumer } from '../sfu/Consumer';

/** What comes from one other member of the room; `id` is the memid. It stays the same when they go and return. */
export class Peer {
  /** The SFU has this member in the room. */
  readonly present = signal(false);
  readonly audioConsumer = signal<Consumer | undefined>(undefined);
  readonly videoConsumer = signal<Consumer | undefined>(undefined);
  readonly screenConsumer = signal<Consumer | undefined>(undefined);

  constructor(readonly id: string) {}
}
