import { showNotice } from '../../../ui/above/notice';
import { copyText } from '../../written';
import { choose, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

/** The ways to call somebody in. */
export const gotoInvite = (room: InRoomController) =>
  choose(room, '/MeetinginviteAlert', {
    phoneInvite: async () => {
      if ((await openPanel(room, '/DialInvite')) === 1) await showNotice('邀请成功', 'complete');
    },
    copyInvite: () => copyInvite(room),
    contactInvite: () => openPanel(room, '/contactSelect'),
  });

async function copyInvite({ meeting }: InRoomController) {
  const { share_text } = meeting.meetingInfo.value;
  if (share_text) await copyText(meeting.selfMember.username + share_text);
  else await showNotice('复制失败', 'fail');
}
