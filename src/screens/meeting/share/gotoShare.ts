import { showAlert } from '../../../ui/overlays/alerts';
import { showNotice } from '../../../ui/overlays/notice';
import { openActionPanel, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';
import { shareWhiteboard } from '../whiteboard/shareWhiteboard';

/**
 * Stops the own share, asks what to do with another member's, or starts one. Only that needs the right to share:
 * everybody may leave what they watch, and return to it.
 */
export async function gotoShare(controller: InRoomController) {
  const { share } = controller.meeting;
  if (share.isWanted.value) {
    if (await mayStop(controller.abortSignal)) await share.stopSharing();
  } else if (share.shareState.value === 'remote') await gotoShareAlert(controller);
  else if (mayShare(controller)) await startShare(controller);
}

function mayShare({ meeting }: InRoomController): boolean {
  const may = meeting.share.authority !== 'refuse';
  if (!may) void showNotice('当前会议无法共享', 'fail');
  return may;
}

function gotoShareAlert(controller: InRoomController) {
  const { share } = controller.meeting;
  return openActionPanel(
    controller,
    '/MeetingShareAlert',
    {
      startShare: () => startShare(controller),
      stopShare: () => share.stopSharing(),
      quitShare: () => controller.quitShare(),
      goBackShare: () => controller.goBackShare() || showNotice('共享已结束', 'fail'),
    },
    { shareState: controller.sharePeer.value ? 'watched' : 'left' },
  );
}

async function startShare(controller: InRoomController) {
  const chosen = await openPanel(controller, '/MeetingShartStart');
  if (chosen?.type === 'shareScreen' && mayShare(controller)) {
    await controller.meeting.share.startScreenSharing(() => mayTakeOver(controller.abortSignal));
  }
  if (chosen?.type === 'shareWhiteboard' && mayShare(controller)) await shareWhiteboard(controller);
}

/** Asks whether to end the own share. */
export const mayStop = (abortSignal: AbortSignal) =>
  showAlert({ title: '是否停止共享？', confirm: '停止', cancel: '取消' }, abortSignal);

/** Asks whether to end what somebody else shares. */
export async function mayTakeOver(abortSignal: AbortSignal) {
  const question = {
    title: '有人正在共享',
    content: '若继续共享，将中断别人的共享并开始您的共享',
    confirm: '继续共享',
    cancel: '取消',
  };
  return (await showAlert(question, abortSignal)) === true;
}
