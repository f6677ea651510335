import { computed, signal } from '@preact/signals';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { clock } from '../core/clock';
import { Attempts, ifWanted } from '../core/lifetime';
import { logger } from '../core/log';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { nextTry } from '../media/waiting';
import { LONGEST_CIRCLE, PATIENCE, type Patience } from './belief';
import { type Destination, letIn, otherRoom, sameRoom, waysBack } from './destinations';
import { type Devices, type Entry, Meeting } from './Meeting';
import { type Obstacle, refusal } from './obstacles';
import { PAUSE } from './patiently';
import { announce } from './push/WebSocketManager';
import type { Stay } from './Stay';
import type { Goal } from './stage';
import { bringToPlace } from './whereabouts';

const log = logger('Way');

/** Between two tries, longer and longer. Whoever has waited for as long as the first may turn back. */
const LONGEST_PAUSE = 10_000;

/** Leads somebody into a meeting, and from room to room in it. Whoever can't come into the next one returns. */
export class Way {
  readonly #room = signal<Meeting>();
  /** Where the person is, or tries to come in: each try makes its own. */
  readonly room = computed(() => this.#room.value);
  /** Each attempt to join a room ends when the next one begins. */
  readonly #turns: Attempts;
  #turnBegan = 0;
  /** The room that is being joined, or was joined last, and those to try after it. */
  #rooms: readonly Destination[] = [];
  /** When no room has let them in, unless one has since. */
  #refusedAt?: number;

  constructor(
    private readonly stay: Stay,
    private readonly openRoom: () => RoomClientRepository,
  ) {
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
    return this.#go([next, ...waysBack(from)]);
  }

  /** Into the same room, which was lost. */
  comeAnew(to: Meeting, entry: Entry) {
    return this.#go([sameRoom(to, entry)]);
  }

  /** Gives up the room that is tried, once that takes long. */
  turnBack() {
    if (clock.elapsed() - this.#turnBegan < PAUSE) return;
    const others = this.#rooms.slice(1);
    if (others.length) void this.#go(others);
    else this.#room.peek()?.leaveMeeting();
  }

  /** The host has turned something off: it stays so in whatever room the person comes into. */
  order(devices: Partial<Devices>) {
    for (const { entry } of this.#rooms) Object.assign(entry, devices);
  }

  /** Joins the first of these rooms, or if that fails, the next one. */
  async #go(rooms: readonly Destination[], type = LeaveType.betweenGroups, hasMoved = rooms.length > 1) {
    const [next, ...others] = rooms as [Destination, ...Destination[]];
    const before = this.#room.peek();
    const turn = this.#turns.next();
    if (turn.aborted) return;
    this.#rooms = rooms;
    this.#turnBegan = clock.elapsed();
    before?.setOut(next.entry.goal, type);
    const patience = others.length ? PATIENCE.other : before ? PATIENCE.last : PATIENCE.first;
    const obstacle = await ifWanted(turn, this.#insist(next, patience, turn));
    if (turn.aborted) return;
    if (!obstacle) this.#refusedAt = undefined;
    else if (!others.length || obstacle.by === 'removed') await this.#fail(obstacle, hasMoved);
    else {
      // tell the user why the requested room failed, but not why the previous one did
      if (next.entry.readyNotice) for (const { entry } of others) entry.notice = obstacle.notice;
      await this.#go(others, type, hasMoved);
    }
  }

  /** No room lets them in. The service may have them in one all the same, but not in circles. */
  async #fail(obstacle: Obstacle, hasMoved: boolean) {
    const room = this.#room.peek()!;
    room.turnRound();
    this.#refusedAt ??= clock.elapsed();
    const circling = clock.elapsed() - this.#refusedAt;
    if (circling) await clock.sleep(PAUSE, room.signal);
    const mayAsk = obstacle.by !== 'silence' && circling < LONGEST_CIRCLE;
    const place = mayAsk && (await bringToPlace(room, 'refused'));
    if (place === 'here' && hasMoved) room.comeAnew(this.#rooms[0]?.entry.notice);
    else if (place !== 'gone') room.fail(obstacle);
  }

  /** Tries one room until the person is there, or on the way to elsewhere; answers what stands in the way for good. */
  async #insist(room: Destination, patience: Patience, turn: AbortSignal) {
    const start = clock.elapsed();
    for (let pause = PAUSE; ; pause = Math.min(1.5 * pause, LONGEST_PAUSE)) {
      const obstacle = await this.#try(room, turn);
      if (!obstacle) return undefined;
      log.warning(`not in: ${obstacle.message}`);
      const left = start + (patience[obstacle.by] ?? 0) - clock.elapsed();
      if (left <= 0) return obstacle;
      await nextTry(Math.min(pause, left), turn);
      if (turn.aborted) return undefined;
    }
  }

  async #try({ entry, ask }: Destination, turn: AbortSignal) {
    const answer = ask(turn);
    const reply = answer instanceof Promise ? await answer : answer;
    // whoever has left meanwhile is a member all the same
    if (reply.ok && this.stay.signal.aborted) announce(reply.value, 'leave');
    if (turn.aborted) return undefined;
    if (!reply.ok) return refusal(reply.error);
    // each attempt uses the same entry, so that a member who is muted meanwhile stays muted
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
