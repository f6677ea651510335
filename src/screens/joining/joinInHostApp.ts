import { type HttpErrorModel, NO_HOST_ROOM } from '../../api/failures';
import { getMeetingInfo } from '../../api/hostMeeting';
import type { TGroupinfo } from '../../api/records/template';
import { unlessAborted } from '../../core/abortSignals';
import { userDefault } from '../../core/UserDefault';
import { showActionSheet } from '../../ui/overlays/actionSheet';
import { showAlert } from '../../ui/overlays/alerts';
import { showBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { joinMeetingALLProcess } from './hostAppMeeting';

async function chooseGroup(groups: TGroupinfo[], abortSignal: AbortSignal): Promise<TGroupinfo | undefined> {
  const question = {
    title: '选择分组',
    content: '本场会议有分组，请选择加入的分组',
    confirm: '去选择',
    cancel: '稍后',
  };
  const wantsToChoose = await showAlert(question, abortSignal);
  let chosen: TGroupinfo | undefined;
  if (wantsToChoose) {
    const actions = groups.map((group) => ({
      title: group.gname ?? '',
      run: () => {
        chosen = group;
      },
    }));
    await showActionSheet('选择分组', actions, abortSignal);
  }
  return chosen;
}

const fail = ({ msg }: HttpErrorModel) => {
  showNotice(msg, 'fail');
  return false;
};

/**
 * Joins the meeting of an invitation in the host app's own screen. Returns whether that succeeded, or `undefined` if
 * the application has to join the meeting itself.
 */
export async function joinInHostApp(
  confid: string,
  username: string | undefined,
  abortSignal: AbortSignal,
): Promise<boolean | undefined> {
  let hideBusy = showBusy();
  try {
    const found = await unlessAborted(abortSignal, getMeetingInfo(confid));
    if (!found) return false;
    if (!found.ok) return fail(found.error);
    const [meeting] = found.value;
    if (!meeting) return undefined;
    const entry = {
      meeting,
      muted: userDefault.joinMeetMute.value,
      cameraOff: !userDefault.joinMeetVideoOpen.value,
      username: username || undefined,
    };
    const choose = async (groups: TGroupinfo[]) => {
      hideBusy();
      const chosen = await chooseGroup(groups, abortSignal);
      hideBusy = showBusy();
      return chosen;
    };
    const joined = await joinMeetingALLProcess(entry, choose, abortSignal);
    if (!joined) return false;
    if (joined.ok) return true;
    return joined.error === NO_HOST_ROOM ? undefined : fail(joined.error);
  } finally {
    hideBusy();
  }
}
