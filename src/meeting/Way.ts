import { computed, signal } from '@preact/signals';
import { isPassing } from '../api/failures';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { clock } from '../core/clock';
import { Attempts, atEnd, endsWith } from '../core/lifetime';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { atHand, type Destination, otherRoom, waysBack } from './destinations';
import { type Entry, Meeting } from './Meeting';
import { type Obstacle, refusal, TURNED_BACK } from './obstacles';
import { announce } from './push/WebSocketManager';
import type { Stay } from './Stay';
import type { Connecting } from './stage';
import { placeIn, placeOf, stays } from './whereabouts';

/** How long somebody tries a room that does not answer, and the last one whatever it answers. */
const PATIENCE = 30_000;
/** Between two tries. Whoever has waited for so long may turn back. */
const PAUSE = 3000;

/** Leads somebody into a meeting, and from room to room in it. Whoever can't come into the next one returns. */
export class Way {
  readonly #room = signal<Meeting>();
  /** Where the person is, or tries to come in: each try makes its own. */
  readonly room = computed(() => this.#room.value);
  /** Only the latest journey goes on, and of its rooms the one whose turn it is. */
  readonly #journeys: Attempts;
  readonly #turns: Attempts;
  #turnBegan = 0;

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
    return this.#go([atHand(reply, entry)], toTheDoor ? LeaveType.toWaitingRoom : LeaveType.betweenGroups);
  }

  /** From one room of the meeting into another. */
  async move(from: Meeting, uuid: string, connecting: Connecting, readyNotice: string) {
    const next = otherRoom(from, uuid, { muteOnJoin: true, videoOffOnJoin: true, connecting, readyNotice });
    const rooms = [next, ...waysBack(from)];
    from.setOut(connecting);
    await from.share.stopSharing();
    if (!from.signal.aborted) await this.#go(rooms, LeaveType.betweenGroups);
  }

  /** Gives up the room that is tried, once that takes long. */
  turnBack() {
    if (clock.elapsed() - this.#turnBegan >= PAUSE) this.#turns.end();
  }

  /** Tries these rooms in turn. What fails on the way back needs no word. */
  async #go(rooms: readonly Destination[], type: LeaveType) {
    const journey = this.#journeys.next();
    let why: string | undefined;
    for (const [index, room] of rooms.entries()) {
      const isLast = index === rooms.length - 1;
      this.#room.peek()?.setOut(room.entry.connecting, type);
      const turn = endsWith(journey, this.#turns.next());
      this.#turnBegan = clock.elapsed();
      const turnedBack = new Promise<Obstacle>((done) => atEnd(turn, () => done(TURNED_BACK)));
      const obstacle = await Promise.race([this.#insist(room, why, isLast, turn), turnedBack]);
      if (!obstacle || journey.aborted) return;
      const isOut = obstacle.error && placeIn(obstacle.error) === 'removed';
      if (isLast || isOut) return this.#room.peek()?.fail(obstacle);
      if (room.entry.readyNotice) why = obstacle.notice;
    }
  }

  /** Tries one room until the person is there, or on the way to elsewhere; answers what stands in the way for good. */
  async #insist(room: Destination, why: string | undefined, isLast: boolean, turn: AbortSignal) {
    /** The first way into a meeting leads in at once or not at all. */
    const end = clock.elapsed() + (this.stay.hasArrived ? PATIENCE : 0);
    for (;;) {
      const obstacle = await this.#try(room, why, turn);
      if (!obstacle) return undefined;
      const { error } = obstacle;
      const isAnswered = !error || !isPassing(error);
      if (isAnswered && !isLast) return obstacle;
      if (isAnswered && !(await this.#isAwaited(turn))) return undefined;
      if ((error && placeIn(error)) || clock.elapsed() >= end) return obstacle;
      if (!(await clock.sleep(PAUSE, turn))) return undefined;
    }
  }

  async #try({ entry, ask }: Destination, why: string | undefined, turn: AbortSignal) {
    const answer = ask();
    const reply = answer instanceof Promise ? await answer : answer;
    // whoever has left meanwhile is a member all the same
    if (reply.ok && this.stay.signal.aborted) announce(reply.value, 'leave');
    if (turn.aborted) return undefined;
    if (!reply.ok) return refusal(reply.error);
    return this.#open(reply.value, why === undefined ? entry : { ...entry, notice: why }).start(turn);
  }

  /** The media room can't be entered: perhaps the meeting has just ended, or the person was sent to its door. */
  async #isAwaited(turn: AbortSignal): Promise<boolean> {
    const room = this.#room.peek();
    if (!room || room.hasLeft) return true;
    const place = await Promise.race([placeOf(room, room.groups.mainUuid), clock.sleep(PAUSE, turn)]);
    return typeof place !== 'string' || place === 'missing' || stays(room, place);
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
