import { signal } from '@preact/signals';
import { type MemberDataModel, MemType } from '../api/records/member';
import { Attempts, onAbort } from '../core/abortSignals';
import type { Meeting } from './Meeting';
import { Member } from './Member';
import { withRetry } from './retry';

/** Who is in which room of the meeting: asked of the service as long as somebody looks. */
export class OtherRooms {
  readonly members = signal<readonly Member[]>([], {
    watched: () => this.#follow(this.#looks.next()),
    unwatched: () => this.#looks.end(),
  });
  readonly #looks: Attempts;

  constructor(private readonly meeting: Meeting) {
    this.#looks = new Attempts(meeting.signal);
  }

  #follow(look: AbortSignal) {
    let isLoading = false;
    let hasChanged = false;
    /** One request at a time, and one more if something changed meanwhile. */
    const load = async () => {
      hasChanged = true;
      if (isLoading) return;
      isLoading = true;
      while (hasChanged && !look.aborted) {
        hasChanged = false;
        const { groups } = this.meeting;
        const reply = await withRetry(look, Number.POSITIVE_INFINITY, groups.getGroupMeetingAllMember);
        if (reply?.ok) this.#take(reply.value);
      }
      isLoading = false;
    };
    this.meeting.events.on('MeetingGroupOrGroupMemberChange', load, look);
    onAbort(look, this.meeting.members.memberList.subscribe(load));
  }

  /** Who was known before stays the same object. Those who wait to be let in may be told as well. */
  #take(records: readonly MemberDataModel[]) {
    const known = new Map(this.members.value.map((member) => [member.memid, member]));
    const inside = records.filter(({ mem_type }) => mem_type !== MemType.waiting);
    this.members.value = inside.map((record) => {
      const member = known.get(record.memid ?? '');
      member?.set(record);
      return member ?? new Member(record);
    });
  }
}
