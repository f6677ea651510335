import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { inMeeting, useOpenWhile } from '../inMeeting';
import { settingRows } from '../settings/settingRows';

export default inMeeting<'/GroupSet'>(({ page, meeting }) => {
  const { flag } = settingRows(meeting);
  useOpenWhile(page, meeting.selfMember.isHost);
  return (
    <TitledPage
      title="分组设置"
      back={false}
      right={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}
    >
      <RowSection
        title="分组选项"
        rows={[
          flag('is_allow_group_auto_join', '自动分配新入会成员到讨论组'),
          flag('is_allow_group_select', '自己选择讨论组', '会议中和新入会的成员可以自己选择讨论组'),
        ]}
      />
      <RowSection
        title="开始分组讨论后，允许会议中的成员"
        rows={[flag('is_allow_group_return', '随时返回主会场', '开始分组讨论后,成员可返回主会场')]}
      />
    </TitledPage>
  );
});
