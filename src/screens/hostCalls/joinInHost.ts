import { type HttpErrorModel, NO_HOST_ROOM } from '../../api/failures';
import { getMeetingInfo } from '../../api/hostMeeting';
import type { TGroupinfo } from '../../api/records/template';
import { ifWanted } from '../../core/lifetime';
import { userDefault } from '../../core/UserDefault';
import { showActionSheet } from '../../ui/above/actionSheet';
import { showAlert } from '../../ui/above/alerts';
import { showBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';
import { joinMeetingALLProcess } from './hostRoom';

async function chooseGroup(groups: TGroupinfo[], life: AbortSignal): Promise<TGroupinfo | undefined> {
  const question = {
    title: '选择分组',
    content: '本场会议有分组，请选择加入的分组',
    confirm: '去选择',
    cancel: '稍后',
  };
  const wants = await showAlert(question, life);
  let chosen: TGroupinfo | undefined;
  if (wants) {
    const actions = groups.map((group) => ({
      title: group.gname ?? '',
      run: () => {
        chosen = group;
      },
    }));
    await showActionSheet('选择分组', actions, life);
  }
  return chosen;
}

const fail = ({ msg }: HttpErrorModel) => {
  showNotice(msg, 'fail');
  return false;
};

/**
 * Joins the meeting of an invitation in the host application's own screen, unless `life` ends before. Answers whether
 * that went well, and nothing when the host runs no such meeting.
 */
export async function joinInHost(
  confid: string,
  username: string | undefined,
  life: AbortSignal,
): Promise<boolean | undefined> {
  let done = showBusy();
  try {
    const found = await ifWanted(life, getMeetingInfo(confid));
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
      done();
      const chosen = await chooseGroup(groups, life);
      done = showBusy();
      return chosen;
    };
    const joined = await joinMeetingALLProcess(entry, choose, life);
    if (!joined) return false;
    if (joined.ok) return true;
    return joined.error === NO_HOST_ROOM ? undefined : fail(joined.error);
  } finally {
    done();
  }
}
