import { computed, signal } from '@preact/signals';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { Attempts, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { waitForRetry } from '../media/waitFor';
import { type JoinError, requestError } from './joinErrors';
import { JOIN_RETRY_LIMITS_MS, MAX_REJOIN_LOOP_MS, type RetryLimits } from './joinLimits';
import { admittedRoom, fallbackRooms, type JoinTarget, otherRoom, sameRoom } from './joinTargets';
import { type JoinOptions, type MediaOptions, Meeting } from './Meeting';
import type { MeetingSession } from './MeetingSession';
import { syncMembership } from './membership';
import { sendPresence } from './push/WebSocketManager';
import { RETRY_DELAY_MS } from './retry';
import type { Goal } from './stage';

const log = logger('RoomSwitcher');

/** Between two tries, longer and longer. Whoever has waited for as long as the first may turn back. */
const MAX_RETRY_DELAY_MS = 10_000;

/** Leads somebody into a meeting, and from room to room in it. Whoever can't come into the next one returns. */
export class RoomSwitcher {
  readonly #room = signal<Meeting>();
  /** Where the person is, or tries to come in: each try makes its own. */
  readonly room = computed(() => this.#room.value);
  /** Each attempt to join a room ends when the next one begins. */
  readonly #attempts: Attempts;
  #attemptStartedAt = 0;
  /** The room that is being joined, or was joined last, and those to try after it. */
  #targets: readonly JoinTarget[] = [];
  /** When no room has let them in, unless one has since. */
  #firstRefusedAt?: number;

  constructor(
    private readonly meetingSession: MeetingSession,
    private readonly createRoomClient: () => RoomClientRepository,
  ) {
    this.#attempts = new Attempts(meetingSession.signal);
  }

  /** The person was let in with this reply, into the meeting or to its door. */
  enter(reply: CreateMeetSucModel, options: JoinOptions) {
    const toWaitingRoom = reply.join_param?.join_type === JoinType.waitingRoom;
    return this.#joinFirstOf(
      [admittedRoom(reply, options)],
      toWaitingRoom ? LeaveType.toWaitingRoom : LeaveType.betweenGroups,
    );
  }

  /** From one room of the meeting into another. */
  move(from: Meeting, uuid: string, goal: Goal, readyNotice: string) {
    const next = otherRoom(from, uuid, { muteOnJoin: true, videoOffOnJoin: true, goal, readyNotice });
    void from.share.stopSharing();
    return this.#joinFirstOf([next, ...fallbackRooms(from)]);
  }

  /** Into the same room, which was lost. */
  rejoin(to: Meeting, options: JoinOptions) {
    return this.#joinFirstOf([sameRoom(to, options)]);
  }

  /** Gives up the room that is tried, once that takes long. */
  cancelAttempt() {
    if (clock.elapsed() - this.#attemptStartedAt < RETRY_DELAY_MS) return;
    const others = this.#targets.slice(1);
    if (others.length) void this.#joinFirstOf(others);
    else this.#room.peek()?.leaveMeeting();
  }

  /** The host has turned something off: it stays so in whatever room the person comes into. */
  keepOff(devices: Partial<MediaOptions>) {
    for (const { options } of this.#targets) Object.assign(options, devices);
  }

  /** Joins the first of these rooms, or if that fails, the next one. */
  async #joinFirstOf(
    targets: readonly JoinTarget[],
    type = LeaveType.betweenGroups,
    hasMoved = targets.length > 1,
  ) {
    const [next, ...others] = targets as [JoinTarget, ...JoinTarget[]];
    const before = this.#room.peek();
    const attempt = this.#attempts.next();
    if (attempt.aborted) return;
    this.#targets = targets;
    this.#attemptStartedAt = clock.elapsed();
    before?.startLeaving(next.options.goal, type);
    const limits = others.length
      ? JOIN_RETRY_LIMITS_MS.other
      : before
        ? JOIN_RETRY_LIMITS_MS.last
        : JOIN_RETRY_LIMITS_MS.first;
    const joinError = await unlessAborted(attempt, this.#joinWithRetry(next, limits, attempt));
    if (attempt.aborted) return;
    if (!joinError) this.#firstRefusedAt = undefined;
    else if (!others.length || joinError.cause === 'removed') await this.#handleFailure(joinError, hasMoved);
    else {
      // tell the user why the requested room failed, but not why the previous one did
      if (next.options.readyNotice) for (const { options } of others) options.notice = joinError.notice;
      await this.#joinFirstOf(others, type, hasMoved);
    }
  }

  /** No room lets them in. The service may have them in one all the same, but not in circles. */
  async #handleFailure(joinError: JoinError, hasMoved: boolean) {
    const room = this.#room.peek()!;
    room.startReturning();
    this.#firstRefusedAt ??= clock.elapsed();
    const loopingFor = clock.elapsed() - this.#firstRefusedAt;
    if (loopingFor) await clock.sleep(RETRY_DELAY_MS, room.signal);
    const mayAsk = joinError.cause !== 'silence' && loopingFor < MAX_REJOIN_LOOP_MS;
    const result = mayAsk && (await syncMembership(room, 'refused'));
    if (result === 'here' && hasMoved) room.rejoin(this.#targets[0]?.options.notice);
    else if (result !== 'gone') room.fail(joinError);
  }

  /** Tries one room until the person is there, or on the way to elsewhere; answers what stands in the way for good. */
  async #joinWithRetry(target: JoinTarget, limits: RetryLimits, abortSignal: AbortSignal) {
    const start = clock.elapsed();
    for (let pause = RETRY_DELAY_MS; ; pause = Math.min(1.5 * pause, MAX_RETRY_DELAY_MS)) {
      const joinError = await this.#joinOnce(target, abortSignal);
      if (!joinError) return undefined;
      log.warning(`not in: ${joinError.message}`);
      const left = start + (limits[joinError.cause] ?? 0) - clock.elapsed();
      if (left <= 0) return joinError;
      await waitForRetry(Math.min(pause, left), abortSignal);
      if (abortSignal.aborted) return undefined;
    }
  }

  async #joinOnce({ options, join }: JoinTarget, abortSignal: AbortSignal) {
    const answer = join(abortSignal);
    const reply = answer instanceof Promise ? await answer : answer;
    // whoever has left meanwhile is a member all the same
    if (reply.ok && this.meetingSession.signal.aborted) sendPresence(reply.value, 'leave');
    if (abortSignal.aborted) return undefined;
    if (!reply.ok) return requestError(reply.error);
    // each attempt uses the same entry, so that a member who is muted meanwhile stays muted
    return this.#switchTo(reply.value, options).start(abortSignal);
  }

  #switchTo(reply: CreateMeetSucModel, options: JoinOptions): Meeting {
    if (reply.token) session.meetingToken = reply.token;
    const before = this.#room.peek();
    const meeting = new Meeting(reply, options, this.meetingSession, this.createRoomClient());
    if (before && before.isInWaitingRoom !== meeting.isInWaitingRoom) this.meetingSession.clearChats();
    before?.close();
    this.#room.value = meeting;
    return meeting;
  }
}
