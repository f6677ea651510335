import { useState } from 'preact/hooks';
import type { Page } from '../../../core/navigation';
import type { ShareAction } from '../../../host/protocol';
import type { Meeting } from '../../../meeting/Meeting';
import { meetingManager } from '../../../meeting/MVMeetingManager';
import { showNotice } from '../../../ui/overlays/notice';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';
import { inMeeting } from '../inMeeting';
import { shareTiles } from './shareTiles';

interface Props {
  page: Page<'/MeetingShareAlert'>;
  meeting?: Meeting;
}

function ShareSheet({ page, meeting }: Props) {
  const isHost = Boolean(meeting?.selfMember.isHost);
  const priviledge = meeting?.settings.value.share_priviledge_type;
  const choose = (action: ShareAction) => {
    if (action === 'startShare' && meeting?.share.authority === 'refuse') {
      void showNotice('当前会议无法共享', 'fail');
    } else page.close(action);
  };
  return (
    <Sheet page={page} title="共享" subTitle="有关本场会议的共享操作">
      <OneMoreWidget
        tiles={shareTiles({ shareState: page.args.shareState.value, priviledge, isHost })}
        onPressed={choose}
      />
    </Sheet>
  );
}

const InMeeting = inMeeting<'/MeetingShareAlert'>(ShareSheet);

/**
 * Offers actions for the running share, and to start a share. The host app opens this page in its own meetings, too,
 * whose settings aren't known here.
 */
export default function MeetingShareAlertPage({ page }: Props) {
  const [isOurMeeting] = useState(() => meetingManager.current.peek() !== undefined);
  return isOurMeeting ? <InMeeting page={page} /> : <ShareSheet page={page} />;
}
