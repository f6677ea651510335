import { showAlert } from '../../../ui/above/alerts';
import { showNotice } from '../../../ui/above/notice';
import { choose, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';
import { shareWhiteboard } from '../whiteboard/shareWhiteboard';

/**
 * Stops the own share, asks what to do with another member's, or starts one. Only that needs the right to share:
 * everybody may leave what they watch, and return to it.
 */
export async function gotoShare(room: InRoomController) {
  const { share } = room.meeting;
  if (share.isWanted.value) {
    if (await mayStop(room.life)) await share.stopSharing();
  } else if (share.shareState.value === 'remote') await gotoShareAlert(room);
  else if (mayShare(room)) await startShare(room);
}

function mayShare({ meeting }: InRoomController): boolean {
  const may = meeting.share.authority !== 'refuse';
  if (!may) void showNotice('当前会议无法共享', 'fail');
  return may;
}

function gotoShareAlert(room: InRoomController) {
  const { share } = room.meeting;
  return choose(
    room,
    '/MeetingShareAlert',
    {
      startShare: () => startShare(room),
      stopShare: () => share.stopSharing(),
      quitShare: () => room.quitShare(),
      goBackShare: () => room.goBackShare() || showNotice('共享已结束', 'fail'),
    },
    { shareState: room.sharePeer.value ? 'watched' : 'left' },
  );
}

async function startShare(room: InRoomController) {
  const chosen = await openPanel(room, '/MeetingShartStart');
  if (chosen?.type === 'shareScreen' && mayShare(room)) {
    await room.meeting.share.startScreenSharing(() => mayTakeOver(room.life));
  }
  if (chosen?.type === 'shareWhiteboard' && mayShare(room)) await shareWhiteboard(room);
}

/** Asks whether to end the own share. */
export const mayStop = (life: AbortSignal) =>
  showAlert({ title: '是否停止共享？', confirm: '停止', cancel: '取消' }, life);

/** Asks whether to end what somebody else shares. */
export async function mayTakeOver(life: AbortSignal) {
  const question = {
    title: '有人正在共享',
    content: '若继续共享，将中断别人的共享并开始您的共享',
    confirm: '继续共享',
    cancel: '取消',
  };
  return (await showAlert(question, life)) === true;
}
