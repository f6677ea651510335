import { setMaxListeners } from 'node:events';
import type { Server } from 'node:http';
import { clock } from '../src/core/clock';
import { tell } from './announce';
import type { Choice } from './choices';
import { guestsOf } from './guests';
import { means } from './means';
import { Push } from './Push';
import { pushHost, sfuHost } from './presence';
import type { OrderedReply } from './router';
import { sampleWorld } from './sample';
import { Sfu } from './sfu';

function endOfManyWaits() {
  const controller = new AbortController();
  setMaxListeners(0, controller.signal);
  return controller;
}

/** One running service: what it knows, and the ways to reach people. */
export class Site {
  url = '';
  world = sampleWorld();
  orderedReplies: OrderedReply[] = [];
  /** Ends a call to a room system that has not answered yet, by its id. */
  calls = new Map<string, () => void>();
  readonly otherwise: Set<Choice>;
  /** Those whom no socket reaches. */
  readonly guests = guestsOf(this);
  push: Push;
  sfu: Sfu;
  #open = endOfManyWaits();

  constructor(
    server: Server,
    /** For the person who runs the service. */
    readonly log: (text: string) => void,
    private readonly given = means,
  ) {
    this.otherwise = new Set(given.otherwise);
    const own = { ...given, otherwise: this.otherwise };
    this.push = new Push(server, pushHost(this), own);
    this.sfu = new Sfu(server, sfuHost(this), own);
  }

  /** Runs once after `ms`, if the service still runs then. Answers a function that calls it off. */
  later(ms: number, run: () => void) {
    return clock.after(ms, run, this.#open.signal);
  }

  /** What it does otherwise from now on. */
  choose(choices: Iterable<Choice>) {
    this.otherwise.clear();
    for (const choice of choices) this.otherwise.add(choice);
  }

  /** Forgets everything but the sample data, and which sign-ins have ended. */
  reset() {
    this.#open.abort();
    this.#open = endOfManyWaits();
    for (const meeting of this.world.meetings.values()) {
      tell(this, meeting, meeting.members.values(), 'conf.ended');
      this.sfu.releaseRoom(meeting.uuid)();
    }
    this.choose(this.given.otherwise);
    this.orderedReplies = [];
    this.sfu.failures = [];
    this.calls.clear();
    this.world = { ...sampleWorld(), signedOut: this.world.signedOut };
  }

  async close() {
    this.#open.abort();
    this.push.close();
    await this.sfu.close();
  }
}
