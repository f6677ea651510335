import type { HttpErrorModel } from '../api/failures';
import { httpJoinBeHostMeeting, httpJoinMeetingGroupDiscussion } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { clock } from '../core/clock';
import { Attempts } from '../core/lifetime';
import { ok } from '../core/result';
import { session } from '../core/session';
import type { Entry, Meeting } from './Meeting';
import { patiently } from './patiently';
import { announce } from './push/WebSocketManager';
import type { Connecting } from './stage';

/** How long somebody on the way into another room waits for the network, or for a server that is busy. */
const PATIENCE = 30_000;
const PAUSE = 3000;

/** A room of the meeting, and how the person comes in. */
interface Destination {
  entry: Entry;
  ask(): Promise<Outcome<CreateMeetSucModel>>;
}

/** What the meeting does for somebody who goes on. */
interface Steps {
  show(connecting: Connecting): void;
  leave(): void;
  enter(reply: CreateMeetSucModel, entry: Entry): void;
  /** No room lets them in. */
  giveUp(error: HttpErrorModel): void;
}

/** The way from this room of the meeting into another, and back if that can't be entered. */
export class Way {
  /** The person has left this room, and is not yet in the next. */
  isMovingOn = false;
  /** The next one first, then those that lead back. Nothing for who comes from outside, or has arrived. */
  #rooms: readonly Destination[];
  /** So long the last of them is tried again. */
  #until: number;
  /** They have to wait where they want to go. */
  #isStuck = false;
  readonly #attempts: Attempts;

  constructor(
    private readonly meeting: Meeting,
    private readonly steps: Steps,
    before?: Way,
  ) {
    this.#rooms = before ? before.#rooms : [];
    this.#until = before ? before.#until : 0;
    this.#attempts = new Attempts(meeting.signal);
  }

  get isBetweenRooms() {
    return this.#rooms.length > 0;
  }

  /** Begins the way into this very room; the signal ends when the person goes elsewhere. */
  begin(): AbortSignal {
    return this.#attempts.next();
  }

  arrived() {
    this.#rooms = [];
  }

  /** Asks for a way in. Who comes from another room does so as long as nobody answers. */
  ask<T>(signal: AbortSignal, ask: () => Promise<Outcome<T>>): Promise<Outcome<T> | undefined> {
    return patiently(signal, this.isBetweenRooms ? PATIENCE : 0, ask, () => {
      this.#isStuck = true;
    });
  }

  /** Leaves this room for another one of the meeting. */
  async move(uuid: string, connecting: Connecting, readyNotice: string) {
    const room = this.#room(uuid, { muteOnJoin: true, videoOffOnJoin: true, connecting, readyNotice });
    const rooms = [room, ...this.#back()];
    this.isMovingOn = true;
    this.steps.show(connecting);
    await this.meeting.share.stopSharing();
    if (this.meeting.signal.aborted) return;
    this.#until = clock.elapsed() + PATIENCE;
    await this.#enter(rooms);
  }

  /** The room that let the person in can't be entered. Answers whether there is another way; `why` tells what has failed. */
  goElsewhere(why: string): boolean {
    const [last, ...others] = this.#rooms;
    const isLast = last !== undefined && !others.length;
    const rooms = isLast && clock.elapsed() < this.#until ? [last] : others;
    return this.#enter(rooms, why, isLast) !== undefined;
  }

  /** Answers whether it leads anywhere: between two rooms it does once the person has to wait. */
  turnBack(): boolean {
    return !this.#isStuck || this.#enter(this.#rooms.slice(1)) !== undefined;
  }

  #enter(rooms: readonly Destination[], why?: string, isAgain = false): Promise<void> | undefined {
    const [next] = rooms;
    this.#rooms = rooms;
    if (!next) return undefined;
    this.isMovingOn = true;
    this.#isStuck = isAgain;
    this.steps.leave();
    this.steps.show(next.entry.connecting);
    return this.#ask(next, why, isAgain ? PAUSE : 0);
  }

  async #ask({ entry, ask }: Destination, why: string | undefined, pause: number): Promise<void> {
    const attempt = this.#attempts.next();
    if (pause && !(await clock.sleep(pause, attempt))) return;
    const reply = await this.ask(attempt, async () => {
      const joined = await ask();
      // whoever was sent elsewhere meanwhile is still a member
      if (joined.ok && this.meeting.stage.value.name === 'over') announce(joined.value, 'leave');
      return joined;
    });
    if (!reply) return;
    if (!reply.ok)
      return this.#enter(this.#rooms.slice(1), why ?? reply.error.msg) ?? this.steps.giveUp(reply.error);
    this.meeting.groups.visited({ uuid: reply.value.conf?.uuid });
    const isLetIn = reply.value.join_param?.join_type !== JoinType.waitingRoom;
    this.steps.enter(reply.value, {
      ...entry,
      readyNotice: why ?? (isLetIn ? entry.readyNotice : undefined),
    });
  }

  /** As the same member. */
  #room(uuid: string, entry: Entry): Destination {
    const { memid, username } = this.meeting.selfMember;
    return { entry, ask: () => httpJoinMeetingGroupDiscussion({ uuid, memid, username }) };
  }

  /**
   * Back to where the person is now, with what is on there. While they are on the way the service may forget them: then
   * they join the main meeting anew.
   */
  #back(): Destination[] {
    const { uuid, groups, devicesNow, selfMember } = this.meeting;
    const { mainUuid = '', password } = groups;
    const { username } = selfMember;
    const toMain = { name: 'connecting', to: 'mainMeeting' } as const;
    const toGroup = {
      name: 'connecting',
      to: 'group',
      groupName: groups.getGroupInfo(uuid)?.name ?? '',
    } as const;
    const joinAnew = () => {
      session.meetingToken = '';
      return httpJoinBeHostMeeting({ uuid: mainUuid, password, username });
    };
    const here = this.#room(uuid, {
      ...devicesNow,
      connecting: groups.isMainMeeting.value ? toMain : toGroup,
    });
    const anew = { entry: { ...devicesNow, connecting: toMain }, ask: joinAnew };
    return [here, anew].map(keepingDevices);
  }
}

/** Whoever had a device on was allowed to. */
export const withDevices = (reply: CreateMeetSucModel): CreateMeetSucModel => ({
  ...reply,
  join_param: { ...reply.join_param, is_audio_off: 0, is_video_off: 0 },
});

const keepingDevices = ({ entry, ask }: Destination): Destination => ({
  entry,
  async ask() {
    const reply = await ask();
    return reply.ok ? ok(withDevices(reply.value)) : reply;
  },
});
