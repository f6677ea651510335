import { computed, signal } from '@preact/signals';
import { type MemberDataModel, MemType } from '../api/records/member';
import { Member } from './Member';

/** The members of the waiting room, in order of arrival. */
export class WaitingRoom {
  readonly #members = signal<readonly Member[]>([]);
  readonly waitingMembers = computed(() => this.#members.value);

  /** Adds members. Their records may still have the `mem_type` from before the host moved them here. */
  add(records: readonly MemberDataModel[]) {
    const waiting = new Map(this.#members.value.map((member) => [member.memid, member]));
    for (const record of records)
      waiting.set(record.memid ?? '', new Member({ ...record, mem_type: MemType.waiting }));
    this.#members.value = [...waiting.values()];
  }

  remove(memids: readonly string[]) {
    this.#members.value = this.#members.value.filter(({ memid }) => !memids.includes(memid));
  }

  reload(records: readonly MemberDataModel[]) {
    this.#members.value = records.map((record) => new Member(record));
  }
}
