import { navigation } from '../../../core/navigation';
import { systemInfoModel } from '../../../core/SystemTool';
import { showAlert } from '../../../ui/overlays/alerts';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

const MAX_SLOW_API_LEVEL = 25;

/** Asks for the background and opens the whiteboard. */
export async function shareWhiteboard(controller: InRoomController) {
  navigation.prepare('/ShareWhiteboardPage');
  const background = await openPanel(controller, '/MeetingShareWhiteBoard');
  if (background === undefined) return;
  if (Number(systemInfoModel.value?.cosversion) <= MAX_SLOW_API_LEVEL) {
    const title = '推荐您使用Android 8.0及以上系统的设备打开白板功能，否则会出现卡顿、延迟等现象';
    if (!(await showAlert({ title, confirm: '确定' }, controller.abortSignal))) return;
  }
  if (!controller.abortSignal.aborted) await navigation.open('/ShareWhiteboardPage', background);
}
