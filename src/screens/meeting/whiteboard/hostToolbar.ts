import { onAbort } from '../../../core/abortSignals';
import { application } from '../../../host/channels';
import { methodChannelManager } from '../../../host/MethodChannelManager';
import { showAlert } from '../../../ui/overlays/alerts';
import { showNotice } from '../../../ui/overlays/notice';
import { hostAppShowsBoard } from '../room/cards/cardHandOver';
import type { Artboard } from './Artboard';
import { asKeyOf, bgColors, drawingTools, keysOf, penColors, penWidths } from './choices';
import { PresenterBoard } from './PresenterBoard';

const PERMISSION_QUESTION = {
  title: '白板需要悬浮窗权限，否则将影响使用，是否开启权限？',
  confirm: '开启',
  cancel: '取消',
};

/** Tells the host app about a whiteboard, and handles the calls of the host app's toolbar. */
export function connectHostToolbar(board: Artboard) {
  const { abortSignal } = board;
  const presenterBoard = board instanceof PresenterBoard ? board : undefined;
  application
    .call('gotoShare', { bgColor: presenterBoard?.opened.args, isPresbyter: presenterBoard !== undefined })
    .catch(() => {
      board.showsToolbar.value = true;
    });
  onAbort(abortSignal, () => application.tell('endShare'));
  if (presenterBoard) {
    hostAppShowsBoard.value = true;
    onAbort(abortSignal, () => {
      hostAppShowsBoard.value = false;
    });
  }

  const getPermissionFail = () => {
    void showNotice('获取权限失败', 'fail');
    board.showsToolbar.value = true;
  };
  let isQuestionOpen = false;
  const requestOverlayPermission = async () => {
    if (isQuestionOpen) return;
    isQuestionOpen = true;
    const answer = await showAlert(PERMISSION_QUESTION, abortSignal);
    isQuestionOpen = false;
    if (answer) application.tell('getOverlayPermission');
    else if (!abortSignal.aborted) getPermissionFail();
  };

  methodChannelManager.handle(
    {
      requestOverlayPermission,
      getPermissionFail,
      // an unknown name selects the current value again, so that each call of the toolbar reaches the page
      toolStyleChange: (name) =>
        board.pick(asKeyOf({ ...drawingTools, clear: 0, save: 0 }, name) ?? board.toolType.value),
      penWidthChange: (number) => board.penWidth.pick(keysOf(penWidths)[number - 1] ?? board.penWidth.value),
      penColorChange: (name) => board.penColor.pick(asKeyOf(penColors, name) ?? board.penColor.value),
      bgColorChange: (name) =>
        presenterBoard?.bgColor.pick(asKeyOf(bgColors, name) ?? presenterBoard.bgColor.value),
      canDrawChange: (isAllowed) => void presenterBoard?.letViewersEdit(isAllowed),
      endShare: () => void board.endShare(),
    },
    abortSignal,
  );
}
