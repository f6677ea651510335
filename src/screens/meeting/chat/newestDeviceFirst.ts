import type { Member } from '../../../meeting/Member';

/**
 * Sorts members so that all devices of one user stand together, the newest first, because an older one may have lost
 * its connection. Also returns the ids of the users with several devices.
 */
export function newestDeviceFirst(members: readonly Member[]) {
  const devices = new Map<string, Member[]>();
  for (const member of members) {
    const user = member.userid || member.memid;
    devices.set(user, [...(devices.get(user) ?? []), member]);
  }
  const usersWithSeveralDevices = new Set(
    [...devices].filter(([, { length }]) => length > 1).map(([user]) => user),
  );
  for (const user of usersWithSeveralDevices)
    devices.get(user)?.sort((one, other) => other.join_time - one.join_time);
  return { members: [...devices.values()].flat(), usersWithSeveralDevices };
}
