/** `share_priviledge_type`. */
export enum SharePriviledge {
  free = 0,
  onlyHost = 1,
  /** Everybody; while somebody shares, only the host may take over. */
  hostTakesOver = 2,
  allTakeOver = 3,
}

interface ShareFacts {
  priviledge: SharePriviledge | undefined;
  isHost: boolean;
  somebodyShares: boolean;
}

/** May the person share now? `ask` first whether to end what somebody else shares. */
export function shareAuthority({
  priviledge,
  isHost,
  somebodyShares,
}: ShareFacts): 'start' | 'ask' | 'occupied' | 'refuse' {
  switch (priviledge) {
    case SharePriviledge.free:
      return 'start';
    case SharePriviledge.onlyHost:
      return isHost ? 'start' : 'refuse';
    case SharePriviledge.hostTakesOver:
      if (!somebodyShares) return 'start';
      return isHost ? 'ask' : 'occupied';
    case SharePriviledge.allTakeOver:
      return somebodyShares ? 'ask' : 'start';
    default:
      return 'refuse';
  }
}
