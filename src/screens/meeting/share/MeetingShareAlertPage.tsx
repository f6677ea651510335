import { SharePrivilege } from '../../../api/records/meeting';
import type { Page } from '../../../core/navigation';
import { meetingManager } from '../../../meeting/MVMeetingManager';
import { showNotice } from '../../../ui/above/notice';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';
import type { ShareAction } from './routes';
import { shareTiles } from './shareTiles';

/** What can be done with the share that runs, or a new one. */
export default function MeetingShareAlertPage({ page }: { page: Page<'/MeetingShareAlert'> }) {
  const meeting = meetingManager.current.value;
  const isHost = meeting?.selfMember.isHost ?? false;
  const priviledge = meeting?.settings.value.share_priviledge_type;
  const choose = (action: ShareAction) => {
    if (action === 'startShare' && priviledge === SharePrivilege.onlyHost && !isHost) {
      void showNotice('当前会议无法共享', 'fail');
    } else page.close(action);
  };
  return (
    <Sheet page={page} title="共享" subTitle="有关本场会议的共享操作">
      <OneMoreWidget
        tiles={shareTiles({ shareState: page.args?.shareState ?? '0', priviledge, isHost })}
        onPressed={choose}
      />
    </Sheet>
  );
}
