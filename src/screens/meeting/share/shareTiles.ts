import { MonitorOff, MonitorPlay, MonitorUp } from 'lucide';
import { SharePrivilege } from '../../../api/records/meeting';
import type { ShareAction } from '../../../host/protocol';
import type { Tile } from '../../../ui/pages/OneMoreWidget';
import type { ShareViewState } from './routes';

const START_TILE: Tile<ShareAction> = { title: '共享', icon: MonitorUp, action: 'startShare' };
const MAIN_TILES: Record<ShareViewState, Tile<ShareAction>> = {
  none: START_TILE,
  watched: { title: '离开共享', icon: MonitorOff, action: 'quitShare' },
  own: { title: '停止共享', icon: MonitorOff, action: 'stopShare', isRed: true },
  left: { title: '回到共享', icon: MonitorPlay, action: 'goBackShare' },
};

interface Facts {
  shareState: ShareViewState;
  priviledge?: SharePrivilege;
  isHost: boolean;
}

/** Returns the tiles of the share sheet. While another member shares, members who may take over can start a share. */
export function shareTiles({ shareState, priviledge, isHost }: Facts): Tile<ShareAction>[] {
  const main = MAIN_TILES[shareState];
  if (main.action !== 'quitShare' && main.action !== 'goBackShare') return [main];
  const mayTakeOver =
    priviledge === SharePrivilege.hostTakesOver ? isHost : priviledge !== SharePrivilege.onlyHost;
  return mayTakeOver ? [main, START_TILE] : [main];
}
