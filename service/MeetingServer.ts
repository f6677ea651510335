import { setMaxListeners } from 'node:events';
import type { Server } from 'node:http';
import { clock } from '../src/core/clock';
import { notify } from './announce';
import { defaultDependencies } from './dependencies';
import { guestsOf } from './guests';
import { Push } from './Push';
import { pushHost, sfuHost } from './presence';
import type { OrderedReply } from './router';
import { sampleStore } from './sample';
import { Sfu } from './sfu';
import type { Variant } from './variants';

function endOfManyWaits() {
  const controller = new AbortController();
  setMaxListeners(0, controller.signal);
  return controller;
}

/** One running service: what it knows, and the ways to reach people. */
export class MeetingServer {
  url = '';
  store = sampleStore();
  orderedReplies: OrderedReply[] = [];
  /** Ends a call to a room system that has not answered yet, by its id. */
  calls = new Map<string, () => void>();
  readonly variants: Set<Variant>;
  /** Those whom no socket reaches. */
  readonly guests = guestsOf(this);
  push: Push;
  sfu: Sfu;
  #open = endOfManyWaits();

  constructor(
    httpServer: Server,
    /** For the person who runs the service. */
    readonly log: (text: string) => void,
    private readonly dependencies = defaultDependencies,
  ) {
    this.variants = new Set(dependencies.variants);
    const own = { ...dependencies, variants: this.variants };
    this.push = new Push(httpServer, pushHost(this), own);
    this.sfu = new Sfu(httpServer, sfuHost(this), own);
  }

  /** Runs once after `ms`, if the service still runs then. Answers a function that calls it off. */
  later(ms: number, run: () => void) {
    return clock.after(ms, run, this.#open.signal);
  }

  setVariants(variants: Iterable<Variant>) {
    this.variants.clear();
    for (const variant of variants) this.variants.add(variant);
  }

  /** Forgets everything but the sample data, and which sign-ins have ended. */
  reset() {
    this.#open.abort();
    this.#open = endOfManyWaits();
    for (const meeting of this.store.meetings.values()) {
      notify(this, meeting, meeting.members.values(), 'conf.ended');
      this.sfu.releaseRoom(meeting.uuid)();
    }
    this.setVariants(this.dependencies.variants);
    this.orderedReplies = [];
    this.sfu.failures = [];
    this.calls.clear();
    this.store = { ...sampleStore(), signedOut: this.store.signedOut };
  }

  async close() {
    this.#open.abort();
    this.push.close();
    await this.sfu.close();
  }
}
