import { computed } from '@preact/signals';
import { showAlert } from '../../../ui/overlays/alerts';
import { showNotice } from '../../../ui/overlays/notice';
import { openActionPanel, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';
import { shareWhiteboard } from '../whiteboard/shareWhiteboard';
import type { ShareViewState } from './routes';

/**
 * Stops the user's share, offers actions for another member's share, or starts one. Only starting needs the right to
 * share. Everyone may leave another member's share and return to it.
 */
export async function gotoShare(controller: InRoomController) {
  const { share } = controller.meeting;
  if (share.isWanted.value) {
    if (await confirmStop(controller.abortSignal)) await share.stopSharing();
  } else if (share.shareState.value === 'remote') await gotoShareAlert(controller);
  else if (mayShare(controller)) await startShare(controller);
}

function mayShare({ meeting }: InRoomController): boolean {
  const isAllowed = meeting.share.authority !== 'refuse';
  if (!isAllowed) void showNotice('当前会议无法共享', 'fail');
  return isAllowed;
}

function gotoShareAlert(controller: InRoomController) {
  const { share } = controller.meeting;
  const shareState = computed((): ShareViewState => {
    if (controller.sharePeer.value) return 'watched';
    return share.sharePeer.value ? 'left' : 'none';
  });
  return openActionPanel(
    controller,
    '/MeetingShareAlert',
    {
      startShare: () => startShare(controller),
      stopShare: () => share.stopSharing(),
      quitShare: () => controller.quitShare(),
      goBackShare: () => controller.goBackShare() || showNotice('共享已结束', 'fail'),
    },
    { shareState },
  );
}

async function startShare(controller: InRoomController) {
  const chosen = await openPanel(controller, '/MeetingShartStart');
  if (chosen?.type === 'shareScreen' && mayShare(controller)) {
    await controller.meeting.share.startScreenSharing(() => confirmTakeOver(controller.abortSignal));
  }
  if (chosen?.type === 'shareWhiteboard' && mayShare(controller)) await shareWhiteboard(controller);
}

/** Asks whether to stop the user's share. */
export const confirmStop = (abortSignal: AbortSignal) =>
  showAlert({ title: '是否停止共享？', confirm: '停止', cancel: '取消' }, abortSignal);

/** Asks whether to end another member's share. */
export async function confirmTakeOver(abortSignal: AbortSignal) {
  const question = {
    title: '有人正在共享',
    content: '若继续共享，将中断别人的共享并开始您的共享',
    confirm: '继续共享',
    cancel: '取消',
  };
  return (await showAlert(question, abortSignal)) === true;
}
