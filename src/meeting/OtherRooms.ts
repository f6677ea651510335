import { signal } from '@preact/signals';
import { type MemberDataModel, MemType } from '../api/records/member';
import { Attempts, onAbort } from '../core/abortSignals';
import type { Meeting } from './Meeting';
import { Member } from './Member';
import { withRetry } from './retry';

/** The members of all rooms. They are loaded from the service as long as a view reads them. */
export class OtherRooms {
  readonly members = signal<readonly Member[]>([], {
    watched: () => this.#follow(this.#views.next()),
    unwatched: () => this.#views.end(),
  });
  readonly #views: Attempts;

  constructor(private readonly meeting: Meeting) {
    this.#views = new Attempts(meeting.signal);
  }

  #follow(abortSignal: AbortSignal) {
    let isLoading = false;
    let hasChanged = false;
    // one request at a time, and another one if something has changed during it
    const load = async () => {
      hasChanged = true;
      if (isLoading) return;
      isLoading = true;
      while (hasChanged && !abortSignal.aborted) {
        hasChanged = false;
        const { groups } = this.meeting;
        const reply = await withRetry(abortSignal, Number.POSITIVE_INFINITY, groups.getGroupMeetingAllMember);
        if (reply?.ok) this.#update(reply.value);
      }
      isLoading = false;
    };
    this.meeting.events.on('MeetingGroupOrGroupMemberChange', load, abortSignal);
    onAbort(abortSignal, this.meeting.members.memberList.subscribe(load));
  }

  /** Keeps the objects of known members. The service may also list waiting members, who are left out. */
  #update(records: readonly MemberDataModel[]) {
    const known = new Map(this.members.value.map((member) => [member.memid, member]));
    const inside = records.filter(({ mem_type }) => mem_type !== MemType.waiting);
    this.members.value = inside.map((record) => {
      const member = known.get(record.memid ?? '');
      member?.set(record);
      return member ?? new Member(record);
    });
  }
}
