import { SharePrivilege } from '../../../api/records/meeting';
import { showNotice } from '../../../ui/above/notice';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';
import { inMeeting } from '../inMeeting';
import type { ShareAction } from './routes';
import { shareTiles } from './shareTiles';

/** What can be done with the share that runs, or a new one. */
export default inMeeting<'/MeetingShareAlert'>(({ page, meeting }) => {
  const { isHost } = meeting.selfMember;
  const priviledge = meeting.settings.value.share_priviledge_type;
  const choose = (action: ShareAction) => {
    if (action === 'startShare' && priviledge === SharePrivilege.onlyHost && !isHost) {
      void showNotice('当前会议无法共享', 'fail');
    } else page.close(action);
  };
  return (
    <Sheet page={page} title="共享" subTitle="有关本场会议的共享操作">
      <OneMoreWidget
        tiles={shareTiles({ shareState: page.args.shareState, priviledge, isHost })}
        onPressed={choose}
      />
    </Sheet>
  );
});
