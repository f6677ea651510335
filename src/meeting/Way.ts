import { computed, signal } from '@preact/signals';
import { isTemporary } from '../api/failures';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { clock } from '../core/clock';
import { Attempts, atEnd, endsWith } from '../core/lifetime';
import { logger } from '../core/log';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { nextTry } from '../media/waiting';
import { LONGEST_CIRCLE, PATIENCE, type Patience } from './belief';
import { type Destination, letIn, otherRoom, sameRoom, waysBack } from './destinations';
import { type Devices, type Entry, Meeting } from './Meeting';
import { type Obstacle, refusal, TURNED_BACK } from './obstacles';
import { PAUSE } from './patiently';
import { announce } from './push/WebSocketManager';
import type { Stay } from './Stay';
import type { Goal } from './stage';
import { bringToPlace, placeByRefusal } from './whereabouts';

const log = logger('Way');

/** Between two tries, longer and longer. Whoever has waited for as long as the first may turn back. */
const LONGEST_PAUSE = 10_000;

/** Leads somebody into a meeting, and from room to room in it. Whoever can't come into the next one returns. */
export class Way {
  readonly #room = signal<Meeting>();
  /** Where the person is, or tries to come in: each try makes its own. */
  readonly room = computed(() => this.#room.value);
  /** Only the latest journey goes on, and of its rooms the one whose turn it is. */
  readonly #journeys: Attempts;
  readonly #turns: Attempts;
  #turnBegan = 0;
  /** When no room has let them in, unless one has since. */
  #refusedAt?: number;
  /** The rooms of the latest journey. */
  #rooms: readonly Destination[] = [];

  constructor(
    private readonly stay: Stay,
    private readonly openRoom: () => RoomClientRepository,
  ) {
    this.#journeys = new Attempts(stay.signal);
    this.#turns = new Attempts(stay.signal);
  }

  /** The person was let in with this reply, into the meeting or to its door. */
  enter(reply: CreateMeetSucModel, entry: Entry) {
    const toTheDoor = reply.join_param?.join_type === JoinType.waitingRoom;
    return this.#go([letIn(reply, entry)], toTheDoor ? LeaveType.toWaitingRoom : LeaveType.betweenGroups);
  }

  /** From one room of the meeting into another. */
  move(from: Meeting, uuid: string, goal: Goal, readyNotice: string) {
    const next = otherRoom(from, uuid, { muteOnJoin: true, videoOffOnJoin: true, goal, readyNotice });
    void from.share.stopSharing();
    return this.#go([next, ...waysBack(from)], LeaveType.betweenGroups);
  }

  /** Into the same room, which was lost. */
  comeAnew(to: Meeting, entry: Entry) {
    return this.#go([sameRoom(to, entry)], LeaveType.betweenGroups);
  }

  /** Gives up the room that is tried, once that takes long. */
  turnBack() {
    if (clock.elapsed() - this.#turnBegan >= PAUSE) this.#turns.end();
  }

  /** The host has turned something off: it stays so in whatever room the person comes into. */
  order(devices: Partial<Devices>) {
    for (const { entry } of this.#rooms) Object.assign(entry, devices);
  }

  /** Tries these rooms in turn. What fails on the way back needs no word. */
  async #go(rooms: readonly Destination[], type: LeaveType) {
    const isFirst = !this.#room.peek();
    const journey = this.#journeys.next();
    if (journey.aborted) return;
    this.#rooms = rooms;
    let why: string | undefined;
    for (const [index, room] of rooms.entries()) {
      const isLast = index === rooms.length - 1;
      this.#room.peek()?.setOut(room.entry.goal, type);
      const turn = endsWith(journey, this.#turns.next());
      this.#turnBegan = clock.elapsed();
      const turnedBack = new Promise<Obstacle>((done) => atEnd(turn, () => done(TURNED_BACK)));
      const patience = PATIENCE[isFirst ? 'first' : isLast ? 'last' : 'other'];
      const obstacle = await Promise.race([this.#insist(room, why, patience, turn), turnedBack]);
      if (!obstacle) this.#refusedAt = undefined;
      if (!obstacle || journey.aborted) return;
      const isRemoved = obstacle.error && placeByRefusal(obstacle.error) === 'removed';
      if (isLast || isRemoved) {
        // they need not wait until it is known where the service has them
        atEnd(turn, () => journey.aborted || this.#room.peek()?.fail(TURNED_BACK));
        return this.#fail(obstacle, rooms.length > 1, why);
      }
      if (room.entry.readyNotice) why = obstacle.notice;
    }
  }

  /** No room lets them in. The service may have them in one all the same, but not in circles. */
  async #fail(obstacle: Obstacle, hasMoved: boolean, why?: string) {
    const room = this.#room.peek()!;
    room.turnRound();
    this.#refusedAt ??= clock.elapsed();
    const circling = clock.elapsed() - this.#refusedAt;
    if (circling) await clock.sleep(PAUSE, room.signal);
    const mayAsk = obstacle.refusedBy && circling < LONGEST_CIRCLE;
    const place = mayAsk && (await bringToPlace(room, 'refused'));
    if (place === 'here' && hasMoved) room.comeAnew(why);
    else if (place !== 'gone') room.fail(obstacle);
  }

  /** Tries one room until the person is there, or on the way to elsewhere; answers what stands in the way for good. */
  async #insist(room: Destination, why: string | undefined, patience: Patience, turn: AbortSignal) {
    const start = clock.elapsed();
    for (let pause = PAUSE; ; pause = Math.min(1.5 * pause, LONGEST_PAUSE)) {
      const obstacle = await this.#try(room, why, turn);
      if (!obstacle) return undefined;
      const { refusedBy, error, message } = obstacle;
      log.warning(`not in: ${message}`);
      const isMissing = error && placeByRefusal(error) === 'missing';
      const left = start + patience[isMissing ? 'missing' : (refusedBy ?? 'silence')] - clock.elapsed();
      // whom a rule keeps out need not try again
      if (left <= 0 || (error && !isMissing && !isTemporary(error))) return obstacle;
      await nextTry(Math.min(pause, left), turn);
      if (turn.aborted) return undefined;
    }
  }

  async #try({ entry, ask }: Destination, why: string | undefined, turn: AbortSignal) {
    const answer = ask(turn);
    const reply = answer instanceof Promise ? await answer : answer;
    // whoever has left meanwhile is a member all the same
    if (reply.ok && this.stay.signal.aborted) announce(reply.value, 'leave');
    if (turn.aborted) return undefined;
    if (!reply.ok) return refusal(reply.error);
    /** The same one in each try: whoever is muted meanwhile stays so. */
    if (why !== undefined) entry.notice = why;
    return this.#open(reply.value, entry).start(turn);
  }

  #open(reply: CreateMeetSucModel, entry: Entry): Meeting {
    if (reply.token) session.meetingToken = reply.token;
    const before = this.#room.peek();
    const meeting = new Meeting(reply, entry, this.stay, this.openRoom());
    if (before && before.isAtTheDoor !== meeting.isAtTheDoor) this.stay.passDoor();
    before?.close();
    this.#room.value = meeting;
    return meeting;
  }
}
