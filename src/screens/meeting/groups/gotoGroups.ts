import type { MeetGroupInfo } from '../../../api/records/meeting';
import { once } from '../../../core/once';
import { whileBusy } from '../../../ui/above/busy';
import { showNotice } from '../../../ui/above/notice';
import { showFailure } from '../../request';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoGroups = (room: InRoomController) => openPanel(room, '/MeetingGroup');

export async function gotoCreateGroup(room: InRoomController) {
  if ((await openPanel(room, '/CreateGroup')) === 1) await gotoGroups(room);
}

/** Members may choose their group themselves, and this one has none yet. */
export async function selectGroup(room: InRoomController) {
  const isNeeded = room.meeting.groups.isNeedSelectGroup;
  const group = await openPanel(room, '/JoinSelectGroup', { invited: false, isNeeded });
  if (group && (await join(room, group)) && !room.life.aborted) await showNotice('操作成功', 'complete');
}

/** The host follows an invitation. */
export const hostJoinGroup = once(async (room: InRoomController) => {
  const groups = room.meeting.groups.groupInviteList.value;
  const choose = () => openPanel(room, '/JoinSelectGroup', { invited: true, isNeeded: room.selfIsHost });
  const group = groups.length > 1 ? await choose() : groups[0];
  if (group) await join(room, group);
});

async function join({ meeting }: InRoomController, group: MeetGroupInfo): Promise<boolean> {
  const outcome = await whileBusy(meeting.groups.joinGroup(group));
  if (!outcome.ok) showFailure(outcome.error);
  return outcome.ok;
}
