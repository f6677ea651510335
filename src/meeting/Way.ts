import type { HttpErrorModel } from '../api/failures';
import { httpJoinBeHostMeeting, httpJoinMeetingGroupDiscussion } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { Attempts } from '../core/lifetime';
import { ok } from '../core/result';
import { session } from '../core/session';
import type { Entry, Meeting } from './Meeting';
import { patiently } from './patiently';
import { announce } from './push/WebSocketManager';
import type { Connecting } from './stage';

/** How long somebody on the way into another room waits for the network. */
const PATIENCE = 30_000;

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
  /** Where they go if they can't come in. */
  #otherwise: readonly Destination[];
  readonly #attempts: Attempts;
  /** Nobody answers who asks for a way in. */
  #isStuck = false;

  constructor(
    private readonly meeting: Meeting,
    private readonly steps: Steps,
    before?: Way,
  ) {
    this.#attempts = new Attempts(meeting.signal);
    this.#otherwise = before ? before.#otherwise : [];
  }

  get leadsBack() {
    return this.#otherwise.length > 0;
  }

  /** Begins the way into this very room; the signal ends when the person goes elsewhere. */
  begin(): AbortSignal {
    return this.#attempts.next();
  }

  arrived() {
    this.#otherwise = [];
  }

  /** Asks for a way in. Who comes from another room does so as long as nobody answers. */
  ask<T>(signal: AbortSignal, ask: () => Promise<Outcome<T>>): Promise<Outcome<T> | undefined> {
    return patiently(signal, this.leadsBack || this.isMovingOn ? PATIENCE : 0, ask, () => {
      this.#isStuck = true;
    });
  }

  /** Leaves this room for another one of the meeting. */
  async move(uuid: string, connecting: Connecting, readyNotice: string) {
    const room = this.#room(uuid, { muteOnJoin: true, videoOffOnJoin: true, connecting, readyNotice });
    const back = this.#back();
    this.isMovingOn = true;
    this.steps.show(connecting);
    await this.meeting.share.stopSharing();
    if (this.meeting.signal.aborted) return;
    this.#otherwise = [room, ...back];
    await this.#goOn();
  }

  /** Answers whether there is another room to go to. `why` tells what has failed here. */
  goElsewhere(why?: string): boolean {
    return this.#goOn(why) !== undefined;
  }

  /** Answers whether it leads anywhere: between two rooms it does once nobody has answered. */
  turnBack(): boolean {
    return !this.#isStuck || this.goElsewhere();
  }

  #goOn(why?: string): Promise<void> | undefined {
    const [next, ...others] = this.#otherwise;
    if (!next) return undefined;
    this.#otherwise = others;
    this.isMovingOn = true;
    this.steps.leave();
    return this.#enter(next, why);
  }

  async #enter({ entry, ask }: Destination, why?: string): Promise<void> {
    this.#isStuck = false;
    this.steps.show(entry.connecting);
    const reply = await this.ask(this.#attempts.next(), async () => {
      const joined = await ask();
      // whoever was sent elsewhere meanwhile is still a member
      if (joined.ok && this.meeting.stage.value.name === 'over') announce(joined.value, 'leave');
      return joined;
    });
    if (!reply) return;
    if (!reply.ok) return this.#goOn(why ?? reply.error.msg) ?? this.steps.giveUp(reply.error);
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
