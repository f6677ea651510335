import { batch } from '@preact/signals';
import { isLeadingRole, type MemberDataModel, Role } from '../api/records/member';
import type { Meeting } from './Meeting';

/** Applies new roles and emits events for a new host and for each changed co-host. */
export function changeRoles({ members, events }: Meeting, records: readonly MemberDataModel[]) {
  const { hostMember, coHostList } = members;
  const [host, coHosts] = [hostMember.value, coHostList.value];
  batch(() => {
    // the previous host loses the role even if the new one is in another group
    if (host && records.some(({ role }) => role === Role.host)) {
      members.update([{ memid: host.memid, role: Role.attendee }]);
    }
    members.update(
      records.map(({ memid, role }) => ({ memid, role, ...(isLeadingRole(role) && { is_handsup: 0 }) })),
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
