import { showNotice } from '../../../ui/overlays/notice';
import { copyText } from '../../textActions';
import { openActionPanel, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

/** Opens the ways to invite others, and what the user chooses there. */
export const gotoInvite = (controller: InRoomController) =>
  openActionPanel(controller, '/MeetinginviteAlert', {
    phoneInvite: async () => {
      if ((await openPanel(controller, '/DialInvite')) === 1) await showNotice('邀请成功', 'complete');
    },
    copyInvite: () => copyInvite(controller),
    contactInvite: () => openPanel(controller, '/contactSelect'),
  });

async function copyInvite({ meeting }: InRoomController) {
  const { share_text } = meeting.meetingInfo.value;
  if (share_text) await copyText(meeting.selfMember.username + share_text);
  else await showNotice('复制失败', 'fail');
}
