import { useSignal } from '@preact/signals';
import { useMemo } from 'preact/hooks';
import { SharePrivilege } from '../../../api/records/meeting';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { showBusyIfSlow } from '../../../ui/overlays/busy';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { inMeeting, useOpenWhile } from '../inMeeting';

const { onlyHost, hostTakesOver, allTakeOver } = SharePrivilege;

/** Chooses who may share, and who may do so while another member shares. 完成 saves the choice. */
export default inMeeting<'/ShareTypeSelect'>(({ page, meeting }) => {
  useOpenWhile(page, meeting.selfMember.isHost);
  const { share_priviledge_type } = meeting.settings.value;
  const isKnown = share_priviledge_type === onlyHost || share_priviledge_type === allTakeOver;
  const chosen = useSignal(isKnown ? share_priviledge_type : hostTakesOver);
  const option = (title: string, checked: boolean, privilege: SharePrivilege) => ({
    title,
    checked,
    onPressed: () => {
      chosen.value = privilege;
    },
  });
  const finish = useMemo(
    () =>
      ignoreWhileBusy(async () => {
        const isSame = chosen.value === meeting.settings.value.share_priviledge_type;
        const change = { share_priviledge_type: chosen.value };
        if (isSame || (await meeting.operations.updateMeetingSetting(change)).ok) page.close();
      }),
    [meeting, page, chosen],
  );
  const canEveryoneShare = chosen.value !== onlyHost;
  return (
    <TitledPage
      title="会议设置"
      right={<MyOnlyTextButton onClick={() => showBusyIfSlow(finish())}>完成</MyOnlyTextButton>}
    >
      <RowSection
        title="谁可以共享"
        rows={[
          option('仅主持人', !canEveryoneShare, onlyHost),
          option('全体参会人', canEveryoneShare, hostTakesOver),
        ]}
      />
      {canEveryoneShare && (
        <RowSection
          title="当其他人共享时，谁可以开始共享"
          rows={[
            option('仅主持人', chosen.value === hostTakesOver, hostTakesOver),
            option('全体参会人', chosen.value === allTakeOver, allTakeOver),
          ]}
        />
      )}
    </TitledPage>
  );
});
