import { setMaxListeners } from 'node:events';
import type { Server } from 'node:http';
import { clock } from '../src/core/clock';
import { notify } from './announce';
import { botsOf } from './bots';
import { defaultDependencies } from './dependencies';
import { Push } from './Push';
import { pushCallbacks, sfuCallbacks } from './presence';
import type { TestResponse } from './router';
import { sampleStore } from './sample';
import { Sfu } from './sfu';
import type { Variant } from './variants';

/** Creates a controller without Node's warning about many listeners. */
function createController() {
  const controller = new AbortController();
  setMaxListeners(0, controller.signal);
  return controller;
}

/** A running meeting service: its data, its push channel and its SFU. */
export class MeetingServer {
  url = '';
  store = sampleStore();
  testResponses: TestResponse[] = [];
  /** Functions that cancel a call to a room system that hasn't answered yet, by the id of the call. */
  calls = new Map<string, () => void>();
  readonly variants: Set<Variant>;
  readonly bots = botsOf(this);
  push: Push;
  sfu: Sfu;
  #controller = createController();

  constructor(
    httpServer: Server,
    /** Prints to the console of the service. */
    readonly log: (text: string) => void,
    private readonly dependencies = defaultDependencies,
  ) {
    this.variants = new Set(dependencies.variants);
    const withVariants = { ...dependencies, variants: this.variants };
    this.push = new Push(httpServer, pushCallbacks(this), withVariants);
    this.sfu = new Sfu(httpServer, sfuCallbacks(this), withVariants);
  }

  /** Calls `run` after `ms`, unless the service is closed or reset before. Returns a function that cancels it. */
  later(ms: number, run: () => void) {
    return clock.after(ms, run, this.#controller.signal);
  }

  setVariants(variants: Iterable<Variant>) {
    this.variants.clear();
    for (const variant of variants) this.variants.add(variant);
  }

  /** Restores the sample data. Users who have signed out stay signed out. */
  reset() {
    this.#controller.abort();
    this.#controller = createController();
    for (const meeting of this.store.meetings.values()) {
      notify(this, meeting, meeting.members.values(), 'conf.ended');
      this.sfu.releaseRoom(meeting.uuid)();
    }
    this.setVariants(this.dependencies.variants);
    this.testResponses = [];
    this.sfu.failures = [];
    this.calls.clear();
    this.store = { ...sampleStore(), signedOut: this.store.signedOut };
  }

  async close() {
    this.#controller.abort();
    this.push.close();
    await this.sfu.close();
  }
}
