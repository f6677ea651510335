import { SharePrivilege } from '../../api/records/meeting';

interface ShareFacts {
  /** A meeting that names none lets everybody share. */
  priviledge: SharePrivilege | undefined;
  isHost: boolean;
  somebodyShares: boolean;
}

/** May the person share now? `ask` first whether to end what somebody else shares. */
export function shareAuthority({
  priviledge = SharePrivilege.free,
  isHost,
  somebodyShares,
}: ShareFacts): 'start' | 'ask' | 'occupied' | 'refuse' {
  switch (priviledge) {
    case SharePrivilege.free:
      return 'start';
    case SharePrivilege.onlyHost:
      return isHost ? 'start' : 'refuse';
    case SharePrivilege.hostTakesOver:
      if (!somebodyShares) return 'start';
      return isHost ? 'ask' : 'occupied';
    case SharePrivilege.allTakeOver:
      return somebodyShares ? 'ask' : 'start';
    default:
      return 'refuse';
  }
}
