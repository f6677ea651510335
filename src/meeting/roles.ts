import { batch } from '@preact/signals';
import { type MemberDataModel, Role } from '../api/records/member';
import type { Meeting } from './Meeting';

/** Applies new roles, then tells who has become host, and who co-host or is one no more. */
export function changeRoles({ members, events }: Meeting, records: readonly MemberDataModel[]) {
  const { hostMember, coHostList } = members;
  const [host, coHosts] = [hostMember.value, coHostList.value];
  batch(() => {
    /** There is one host: a new one, here or in another group, follows the former. */
    if (host && records.some(({ role }) => role === Role.host)) {
      members.update([{ memid: host.memid, role: Role.attendee }]);
    }
    members.update(
      records.map(({ memid, role }) => ({ memid, role, ...(role !== Role.attendee && { is_handsup: 0 }) })),
    );
  });
  if (hostMember.value && hostMember.value !== host) events.emit('HostChangeEvent', hostMember.value);
  for (const { memid } of records) {
    const member = members.getMemberModel(memid);
    if (member && coHosts.includes(member) !== coHostList.value.includes(member)) {
      events.emit('CoHostChangeEvent', member);
    }
  }
}
