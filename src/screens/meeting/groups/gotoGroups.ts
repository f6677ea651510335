/*
 * Opens the group panels from the meeting room and joins the group that comes back from them. The
 * panels just return a choice; the request, the busy display and the error notice are all in
 * `join`, shared by a member's own choice and the host's invitations.
 */
import type { MeetGroupInfo } from '../../../api/records/meeting';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { showFailure } from '../../request';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoGroups = (controller: InRoomController) => openPanel(controller, '/MeetingGroup');

export async function gotoCreateGroup(controller: InRoomController) {
  // The result 1 means that groups were created; closing the panel without creating any ends here.
  if ((await openPanel(controller, '/CreateGroup')) === 1) await gotoGroups(controller);
}

/** Asks the user to choose a group, if members may choose and the user has none. */
export async function selectGroup(controller: InRoomController) {
  // Passed on as a signal, not as its current value, so the open panel can close itself once no
  // choice is needed.
  const isNeeded = controller.meeting.groups.isNeedSelectGroup;
  const group = await openPanel(controller, '/JoinSelectGroup', { invited: false, isNeeded });
  // The abort check comes last because the room may have ended while the request was under way,
  // and the notice would then appear outside it.
  if (group && (await join(controller, group)) && !controller.abortSignal.aborted)
    await showNotice('操作成功', 'complete');
}

/** The host accepts an invitation to a group. With several invitations the host chooses one. */
export const hostJoinGroup = ignoreWhileBusy(async (controller: InRoomController) => {
  const groups = controller.meeting.groups.groupInviteList.value;
  const choose = () =>
    openPanel(controller, '/JoinSelectGroup', { invited: true, isNeeded: controller.selfIsHost });
  // One invitation is accepted without asking. With none, `groups[0]` is undefined and nothing is
  // sent.
  const group = groups.length > 1 ? await choose() : groups[0];
  if (group) await join(controller, group);
});

async function join({ meeting }: InRoomController, group: MeetGroupInfo): Promise<boolean> {
  const outcome = await whileBusy(meeting.groups.joinGroup(group));
  // The error is shown here, so callers need to act on success alone.
  if (!outcome.ok) showFailure(outcome.error);
  return outcome.ok;
}
