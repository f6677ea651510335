import { SharePrivilege } from '../../api/records/meeting';

interface ShareFacts {
  /** By default, everyone may share. */
  priviledge: SharePrivilege | undefined;
  isHost: boolean;
  isOtherSharing: boolean;
}

/** Whether the user may share now. `ask` means that they have to confirm that this ends another member's share. */
export function shareAuthority({
  priviledge = SharePrivilege.free,
  isHost,
  isOtherSharing,
}: ShareFacts): 'start' | 'ask' | 'occupied' | 'refuse' {
  switch (priviledge) {
    case SharePrivilege.free:
      return 'start';
    case SharePrivilege.onlyHost:
      return isHost ? 'start' : 'refuse';
    case SharePrivilege.hostTakesOver:
      if (!isOtherSharing) return 'start';
      return isHost ? 'ask' : 'occupied';
    case SharePrivilege.allTakeOver:
      return isOtherSharing ? 'ask' : 'start';
    default:
      return 'refuse';
  }
}
