import { getMeetingHistory, removeAllMeetingHistory } from '../../core/localLists';
import type { Page } from '../../core/navigation';
import { Panel } from '../../ui/pages/Panel';
import { RowSection } from '../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import styles from './AllJoinMeetingHistory.module.css';

/** The meetings joined from this device, to choose a number from. */
export default function AllJoinMeetingHistory({ page }: { page: Page<'/MeetingJoinHistory'> }) {
  const clear = () => {
    removeAllMeetingHistory();
    page.close(true);
  };
  return (
    <Panel
      page={page}
      title="入会记录"
      leading={<MyOnlyTextButton onClick={clear}>清除历史记录</MyOnlyTextButton>}
      actions={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}
    >
      <p class={styles.columns}>
        <span>会议号</span>
        <span>会议主题</span>
      </p>
      <RowSection
        rows={getMeetingHistory().map(({ meetingid, theme }) => ({
          title: meetingid,
          rightTitle: theme,
          checked: false,
          onPressed: () => page.close(meetingid),
        }))}
      />
    </Panel>
  );
}
