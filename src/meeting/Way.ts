import type { HttpErrorModel } from '../api/failures';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { clock } from '../core/clock';
import { Attempts } from '../core/lifetime';
import { ok } from '../core/result';
import { type Destination, otherRoom, waysBack } from './destinations';
import type { Entry, Meeting } from './Meeting';
import { patiently } from './patiently';
import { announce } from './push/WebSocketManager';
import type { Connecting } from './stage';

/** How long somebody on the way into another room waits for the network, or for a server that is busy. */
const PATIENCE = 30_000;
/** Between two tries. Whoever has waited for so long may turn back. */
const PAUSE = 3000;

/** What the meeting does for somebody who goes on. */
interface Steps {
  show(connecting: Connecting): void;
  leave(): void;
  enter(reply: CreateMeetSucModel, entry: Entry): void;
  /** No room lets them in. */
  giveUp(error: HttpErrorModel): void;
}

/** How somebody goes from one room of the meeting to another, or comes anew into the same. */
interface Journey {
  /** The next room first, then those that lead back. Nothing once they have arrived. */
  rooms: readonly Destination[];
  began: number;
  isReturn: boolean;
  /** Why they are not where they wanted to go; "" is a failure without words. */
  why?: string;
}

/** The way from this room of the meeting into another, and back if that can't be entered. */
export class Way {
  /** The person has left this room, and is not yet in the next. */
  isMovingOn = false;
  #journey: Journey;
  /** They have to wait where they want to go. */
  #isStuck = false;
  readonly #attempts: Attempts;

  constructor(
    private readonly meeting: Meeting,
    private readonly steps: Steps,
    before?: Way,
  ) {
    this.#journey = before ? before.#journey : { rooms: [], began: 0, isReturn: false };
    this.#attempts = new Attempts(meeting.signal);
  }

  /** The person was in a room of the meeting, and has not yet arrived in the next. */
  get isBetweenRooms() {
    return this.#journey.rooms.length > 0;
  }

  /** There is another room to go to, should this one be closed. */
  get leadsElsewhere() {
    return this.#journey.rooms.length > 1;
  }

  /** How long ago the person has come anew into this very room. */
  get sinceReturn() {
    const { isReturn, began } = this.#journey;
    return isReturn ? clock.elapsed() - began : Number.POSITIVE_INFINITY;
  }

  /** The signal ends when the person goes elsewhere. */
  begin(): AbortSignal {
    const attempt = this.#attempts.next();
    clock.after(PAUSE, this.#wait, attempt);
    return attempt;
  }

  arrived() {
    this.#journey = { ...this.#journey, rooms: [] };
  }

  /** Asks for a way in. Who comes from another room does so as long as nobody answers. */
  ask<T>(signal: AbortSignal, ask: () => Promise<Outcome<T>>): Promise<Outcome<T> | undefined> {
    return patiently(signal, this.isBetweenRooms ? PATIENCE : 0, ask, this.#wait);
  }

  /** Leaves this room for another one of the meeting. */
  async move(uuid: string, connecting: Connecting, readyNotice: string) {
    const room = otherRoom(this.meeting, uuid, {
      muteOnJoin: true,
      videoOffOnJoin: true,
      connecting,
      readyNotice,
    });
    const rooms = [room, ...waysBack(this.meeting)];
    this.isMovingOn = true;
    this.steps.show(connecting);
    await this.meeting.share.stopSharing();
    if (this.meeting.signal.aborted) return;
    this.#journey = { rooms, began: clock.elapsed(), isReturn: false };
    await this.#enter(rooms);
  }

  /** Comes anew into this very room, with the join reply at hand. */
  enterAgain(reply: CreateMeetSucModel, entry: Entry) {
    const room = { entry, ask: async () => ok(reply) };
    this.#journey = { rooms: [room], began: clock.elapsed(), isReturn: true };
    this.steps.enter(reply, entry);
  }

  /**
   * The room that let the person in can't be entered, and `why`. Answers whether there is another way: the last one is
   * tried again for some time.
   */
  goElsewhere(why: string): boolean {
    const { rooms, began } = this.#journey;
    if (rooms.length === 1 && clock.elapsed() - began < PATIENCE) {
      void this.#enter(rooms, PAUSE);
      return true;
    }
    return this.#skip(why) !== undefined;
  }

  /** Answers whether it leads anywhere: between two rooms it does once the person has to wait. */
  turnBack(): boolean {
    return !this.#isStuck || this.#enter(this.#journey.rooms.slice(1)) !== undefined;
  }

  #wait = () => {
    this.#isStuck = true;
  };

  /** What fails on the way back needs no word. */
  #skip(why: string) {
    const { rooms } = this.#journey;
    if (rooms[0]?.entry.readyNotice) this.#journey = { ...this.#journey, why };
    return this.#enter(rooms.slice(1));
  }

  #enter(rooms: readonly Destination[], pause = 0): Promise<void> | undefined {
    const [next] = rooms;
    this.#journey = { ...this.#journey, rooms };
    if (!next) return undefined;
    this.isMovingOn = true;
    this.#isStuck = pause > 0;
    // the service forgets whom it hears leave
    if (!this.#journey.isReturn) this.steps.leave();
    this.steps.show(next.entry.connecting);
    return this.#ask(next, pause);
  }

  async #ask({ entry, ask }: Destination, pause: number): Promise<void> {
    const attempt = this.begin();
    if (pause && !(await clock.sleep(pause, attempt))) return;
    const reply = await this.ask(attempt, async () => {
      const joined = await ask();
      // whoever was sent elsewhere meanwhile is still a member
      if (joined.ok && this.meeting.stage.value.name === 'over') announce(joined.value, 'leave');
      return joined;
    });
    if (!reply) return;
    if (!reply.ok) return this.#skip(reply.error.msg) ?? this.steps.giveUp(reply.error);
    this.meeting.groups.visited({ uuid: reply.value.conf?.uuid });
    const isLetIn = reply.value.join_param?.join_type !== JoinType.waitingRoom;
    const readyNotice = this.#journey.why ?? (isLetIn ? entry.readyNotice : undefined);
    this.steps.enter(reply.value, { ...entry, readyNotice });
  }
}
