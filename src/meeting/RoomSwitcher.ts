import { computed, signal } from '@preact/signals';
import { isRetryable } from '../api/failures';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { Attempts, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { waitForRetry } from '../media/waitFor';
import { type JoinError, requestError } from './joinErrors';
import { JOIN_RETRY_LIMITS_MS, type RetryLimits } from './joinLimits';
import {
  admittedRoom,
  fallbackRooms,
  type JoinTarget,
  listedRoom,
  otherRoom,
  requestAsNewMember,
  sameRoom,
} from './joinTargets';
import { type JoinOptions, type MediaOptions, Meeting } from './Meeting';
import type { MeetingSession } from './MeetingSession';
import { endsMembership, isListed } from './membership';
import { sendPresence } from './push/WebSocketManager';
import { RETRY_DELAY_MS } from './retry';
import type { Goal } from './stage';

const log = logger('RoomSwitcher');

/** The delay grows with each retry. */
const MAX_RETRY_DELAY_MS = 10_000;
const NOT_WAITING = '您已不在等待室中';

/**
 * Joins a meeting and moves the user between its rooms. If the requested room can't be joined, the user returns to the
 * previous one. The last room to try is the one where the service lists the user.
 */
export class RoomSwitcher {
  readonly #room = signal<Meeting>();
  /** The current room. During a join, each successful request replaces it. */
  readonly room = computed(() => this.#room.value);
  /** The join of one room. It is aborted when the join of another room starts. */
  readonly #attempts: Attempts;
  #attemptStartedAt = 0;
  /** The room that is being joined, or was joined last, and those to try after it. */
  #targets: readonly JoinTarget[] = [];
  /** The user is joining as a new member, who replaces the current one as soon as the service has the request. */
  isJoiningAgain = false;
  #hasJoinedAgain = false;

  constructor(
    private readonly meetingSession: MeetingSession,
    private readonly createRoomClient: () => RoomClientRepository,
  ) {
    this.#attempts = new Attempts(meetingSession.signal);
  }

  /** Continues after the service has admitted the user to the meeting or its waiting room. */
  async enter(reply: CreateMeetSucModel, options: JoinOptions) {
    const wasWaiting = this.#room.peek()?.isInWaitingRoom;
    const toWaitingRoom = reply.join_param?.join_type === JoinType.waitingRoom;
    await this.#joinFirstOf(
      [admittedRoom(reply, options)],
      toWaitingRoom ? LeaveType.toWaitingRoom : LeaveType.betweenGroups,
    );
    // the user may have waited for a long time, and doesn't expect to be heard and seen now
    if (wasWaiting) void this.#room.peek()!.own.announceOpen();
  }

  /** Moves the user from one room of the meeting to another. */
  move(from: Meeting, uuid: string, goal: Goal, readyNotice: string) {
    const next = otherRoom(from, uuid, { muteOnJoin: true, videoOffOnJoin: true, goal, readyNotice });
    void from.share.stopSharing();
    return this.#joinFirstOf([next, ...fallbackRooms(from)]);
  }

  /** Joins the current room again after its media connection was lost. */
  rejoin(to: Meeting, options: JoinOptions) {
    return this.#joinFirstOf([sameRoom(to, options)]);
  }

  /**
   * Joins the meeting again from its waiting room, because the service doesn't list the user. Either it has removed
   * them, and the push message was lost, or it never lists waiting users. The response to a new join tells. This happens
   * only once, because two devices of a user might otherwise replace each other endlessly.
   */
  async joinAgain(from: Meeting) {
    // each join replaces the member of the previous one
    if (this.isJoiningAgain) return;
    if (this.#hasJoinedAgain) return from.leaveMeeting(NOT_WAITING);
    const { signal } = this.meetingSession;
    this.isJoiningAgain = true;
    const reply = await requestAsNewMember(from)();
    this.isJoiningAgain = false;
    const room = this.#room.peek()!;
    // the host has admitted the user during the request, and the service has kept that member
    if (room !== from && (await isListed(room))) return;
    if (reply.ok && signal.aborted) sendPresence(reply.value, 'leave');
    if (signal.aborted) return;
    if (reply.ok) {
      this.#hasJoinedAgain = true;
      // if the service still doesn't list the user, it never lists waiting users
      this.meetingSession.listsWaitingUser = false;
      await this.enter(reply.value, { ...from.joinOptions, notice: undefined });
    } else if (from.isLeaving || isRetryable(reply.error)) return;
    else if (endsMembership(reply.error)) from.fail(requestError(reply.error));
    else if (this.meetingSession.listsWaitingUser) from.leaveMeeting(NOT_WAITING);
    else this.meetingSession.listsWaitingUser = false;
  }

  /** Cancels a join that takes too long for the user. Does nothing in its first three seconds. */
  cancelAttempt() {
    if (clock.elapsed() - this.#attemptStartedAt < RETRY_DELAY_MS) return;
    const others = this.#targets.slice(1);
    if (others.length) void this.#joinFirstOf(others);
    else this.#room.peek()?.leaveMeeting();
  }

  /** The host has muted the user or stopped their camera. This also applies to the room that is being joined. */
  keepOff(devices: Partial<MediaOptions>) {
    for (const { options } of this.#targets) Object.assign(options, devices);
  }

  /**
   * Joins the first of these rooms, or if that fails, the next one. The last one is where the service lists the user.
   */
  async #joinFirstOf(targets: readonly JoinTarget[], type = LeaveType.betweenGroups): Promise<void> {
    const [next, ...others] = targets as [JoinTarget, ...JoinTarget[]];
    const previous = this.#room.peek();
    const attempt = this.#attempts.next();
    if (attempt.aborted) return;
    this.#targets = targets;
    this.#attemptStartedAt = clock.elapsed();
    previous?.startLeaving(next.options.goal, type);
    const kind = next.isListed ? 'listed' : others.length ? 'other' : previous ? 'last' : 'first';
    const joining = this.#joinWithRetry(next, JOIN_RETRY_LIMITS_MS[kind], attempt);
    const joinError = await unlessAborted(attempt, joining);
    if (!joinError || attempt.aborted) return;
    const { cause } = joinError;
    const isFinal = kind === 'first' || kind === 'listed';
    if (isFinal || cause === 'removed') return this.#room.peek()!.fail(joinError);
    // tell the user why the requested room failed, but not why the previous one did
    const notice = next.options.readyNotice ? joinError.notice : next.options.notice;
    for (const { options } of others) options.notice = notice;
    if (others.length) return this.#joinFirstOf(others, type);
    const listed = listedRoom(() => this.#room.peek()!, joinError, { ...next.options, notice });
    return this.#joinFirstOf([listed], type);
  }

  /** Resolves to `undefined` once the user is in the room or the attempt is aborted. */
  async #joinWithRetry(target: JoinTarget, limits: RetryLimits, abortSignal: AbortSignal) {
    const start = clock.elapsed();
    for (let pause = RETRY_DELAY_MS; ; pause = Math.min(1.5 * pause, MAX_RETRY_DELAY_MS)) {
      const joinError = await this.#joinOnce(target, abortSignal);
      if (!joinError) return undefined;
      const left = start + (limits[joinError.cause] ?? 0) - clock.elapsed();
      log.warning(`join failed: ${joinError.message}${left > 0 ? ', retrying' : ''}`);
      if (left <= 0) return joinError;
      // sent before the next request, because the service may otherwise take it as leaving the new membership
      this.#room.peek()?.roomClient.engine.leave(LeaveType.betweenGroups);
      await waitForRetry(Math.min(pause, left), abortSignal);
      if (abortSignal.aborted) return undefined;
    }
  }

  async #joinOnce({ options, join }: JoinTarget, abortSignal: AbortSignal): Promise<JoinError | undefined> {
    const answer = join(abortSignal);
    const reply = answer instanceof Promise ? await answer : answer;
    // the service has made the user a member, although they have left meanwhile
    if (reply.ok && this.meetingSession.signal.aborted) sendPresence(reply.value, 'leave');
    if (abortSignal.aborted) return undefined;
    if (!reply.ok) return reply.error;
    // each attempt uses the same options, so that a member who is muted meanwhile stays muted
    return this.#switchTo(reply.value, options).start(abortSignal);
  }

  #switchTo(reply: CreateMeetSucModel, options: JoinOptions): Meeting {
    if (reply.token) session.meetingToken = reply.token;
    const previous = this.#room.peek();
    // closed first, because the next one may be the same room, and continues after the last push message of this one
    previous?.close();
    const meeting = new Meeting(reply, options, this.meetingSession, this.createRoomClient());
    if (previous && previous.isInWaitingRoom !== meeting.isInWaitingRoom) this.meetingSession.clearChats();
    // a private conversation stays private if both members move to the same room
    meeting.roomState.chatReceiver.value ??= previous?.roomState.chatReceiver.value;
    this.#room.value = meeting;
    return meeting;
  }
}
