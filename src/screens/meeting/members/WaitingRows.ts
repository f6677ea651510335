import { computed, signal } from '@preact/signals';
import { Attempts } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';

/** The rows move up once the user hasn't tapped 准入 (admit) for this time. */
const MOVE_UP_DELAY_MS = 1000;

/**
 * The rows of the waiting room in the list of members. Admitted members keep their rows for a moment. Otherwise the next
 * row would move up, and the user's next tap on 准入 would admit the wrong member.
 */
export class WaitingRows {
  /** The rows at the last tap on 准入. They don't move until the user stops tapping. */
  readonly #kept = signal<readonly Member[]>([]);
  /** The members whose admission was requested. */
  readonly #admitted = signal<ReadonlySet<string>>(new Set());
  readonly #timer: Attempts;

  readonly members = computed(() => {
    const kept = this.#kept.value;
    const added = this.#waiting.value.filter(({ memid }) => !kept.some((one) => one.memid === memid));
    return [...kept, ...added];
  });

  constructor(
    private readonly meeting: Meeting,
    private readonly abortSignal: AbortSignal,
  ) {
    this.#timer = new Attempts(abortSignal);
  }

  get #waiting() {
    return this.meeting.waitingRoom.waitingMembers;
  }

  /** Whether the member can still be admitted. */
  isWaiting({ memid }: Member): boolean {
    return !this.#admitted.value.has(memid) && this.#waiting.value.some((one) => one.memid === memid);
  }

  /** The place of a row in the list, in which the members who are called by phone come first. */
  positionOf({ memid }: Member): number {
    const { invitedPhoneMembers } = this.meeting.invitations;
    return invitedPhoneMembers.value.length + this.members.value.findIndex((one) => one.memid === memid);
  }

  /** Handles a tap on 准入. On a member who was already admitted it only keeps the rows in their places. */
  allowWaitRoomMember(member: Member) {
    this.#kept.value = this.members.value;
    clock.after(clock.pause(MOVE_UP_DELAY_MS), this.#moveUp, this.#timer.next());
    if (this.isWaiting(member)) void this.#request(member);
  }

  async #request(member: Member) {
    this.#setAdmitted(member, true);
    const reply = await this.meeting.operations.agreeWaitingRoom(member);
    // the push message that removes the member may be later than the response
    if (reply.ok) await clock.sleep(clock.pause(MOVE_UP_DELAY_MS), this.abortSignal);
    this.#setAdmitted(member, false);
  }

  #setAdmitted({ memid }: Member, isAdmitted: boolean) {
    const others = [...this.#admitted.value].filter((one) => one !== memid);
    this.#admitted.value = new Set(isAdmitted ? [...others, memid] : others);
  }

  #moveUp = () => {
    this.#kept.value = [];
  };
}
