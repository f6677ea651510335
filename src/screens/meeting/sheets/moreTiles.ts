import {
  CircleDot,
  CirclePause,
  CirclePlay,
  CircleStop,
  LayoutGrid,
  LogIn,
  MessageSquareMore,
  Settings,
  Timer,
  UserPlus,
  Users,
} from 'lucide';
import { GroupState, RecordingState } from '../../../api/records/meeting';
import { isLeadingRole, Role } from '../../../api/records/member';
import type { MoreAction } from '../../../host/protocol';
import type { Tile } from '../../../ui/pages/OneMoreWidget';

export interface MoreFacts {
  isLive: boolean;
  role: Role | undefined;
  isMainMeeting: boolean;
  groupState: GroupState | undefined;
  /** Whether the user belongs to a group. */
  hasGroup: boolean;
  recording: RecordingState | undefined;
  isCountDown: boolean;
  isPhone: boolean;
}

type MoreTile = Tile<MoreAction | 'joinGroup'>;

const stop: MoreTile = { title: '停止录制', icon: CircleStop, action: 'finishRecord', isRed: true };
const RECORDING: Record<RecordingState, MoreTile[]> = {
  [RecordingState.off]: [{ title: '录制', icon: CircleDot, action: 'startRecord' }],
  [RecordingState.on]: [{ title: '暂停录制', icon: CirclePause, action: 'pauseRecord', isRed: true }, stop],
  [RecordingState.paused]: [
    { title: '继续录制', icon: CirclePlay, action: 'continueRecord', isRed: true },
    stop,
  ],
};

function groupTiles({ role, isMainMeeting, groupState, hasGroup }: MoreFacts): (MoreTile | false)[] {
  const isHost = role === Role.host;
  if (groupState === GroupState.running || (isHost && !isMainMeeting)) {
    const mayJoin = isMainMeeting && !isHost && hasGroup;
    return [
      { title: '分组讨论中', icon: Users, action: 'gotoGroup', isRed: true },
      mayJoin && { title: '加入分组讨论', icon: LogIn, action: 'joinGroup', isRed: true },
    ];
  }
  if (groupState === GroupState.none)
    return [isHost && { title: '创建分组', icon: Users, action: 'GoToCreateGroup' }];
  return [
    { title: '分组', icon: Users, action: 'gotoGroup' },
    isHost && { title: '重新分组', icon: Users, action: 'GoToCreateGroup', isRed: true },
  ];
}

/** Returns the tiles of the sheet 更多 from top to bottom. */
export function moreTiles(facts: MoreFacts): MoreTile[] {
  const { isLive, role, isMainMeeting, recording = RecordingState.off, isCountDown, isPhone } = facts;
  const settings: MoreTile = { title: '会议设置', icon: Settings, action: 'gotoSet' };
  if (isLive) return [settings];
  const isLeading = isMainMeeting && isLeadingRole(role);
  const tiles: (MoreTile | false)[] = [
    isLeading && { title: '邀请', icon: UserPlus, action: 'gotoInvite' },
    { title: '消息', icon: MessageSquareMore, action: 'gotoChat' },
    ...groupTiles(facts),
    ...((isLeading && RECORDING[recording]) || []),
    !isPhone && { title: '会议布局', icon: LayoutGrid, action: 'gotoMeetingLayout' },
    { title: isCountDown ? '正在倒计时' : '倒计时', icon: Timer, action: 'gotoCreateCountDown' },
    isMainMeeting && settings,
  ];
  return tiles.filter((tile): tile is MoreTile => Boolean(tile));
}
