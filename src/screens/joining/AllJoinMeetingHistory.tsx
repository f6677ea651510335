import { useCallback, useState } from 'preact/hooks';
import { getMeetingHistory, type MeetingHistoryModel, removeAllMeetingHistory } from '../../core/localLists';
import type { Page } from '../../core/navigation';
import { SectionList } from '../../ui/lists/SectionList';
import { OneRowItem } from '../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import styles from './AllJoinMeetingHistory.module.css';

/** Lists the meetings that were joined on this device, to select a number. */
export default function AllJoinMeetingHistory({ page }: { page: Page<'/MeetingJoinHistory'> }) {
  const [sections] = useState(() => [{ items: getMeetingHistory() }]);
  const row = useCallback(
    ({ meetingid, theme }: MeetingHistoryModel) => (
      <OneRowItem
        title={meetingid}
        rightTitle={theme}
        checked={false}
        onPressed={() => page.close(meetingid)}
      />
    ),
    [page],
  );
  const clear = () => {
    removeAllMeetingHistory();
    page.close(true);
  };
  return (
    <div class={styles.sheet} role="dialog" aria-label="入会记录">
      <header class={styles.bar}>
        <MyOnlyTextButton data-harm onClick={clear}>
          清除历史记录
        </MyOnlyTextButton>
        <MyOnlyTextButton class={styles.done} onClick={() => page.close()}>
          完成
        </MyOnlyTextButton>
      </header>
      <p class={styles.columns}>
        <span>会议号</span>
        <span>会议主题</span>
      </p>
      <div class={styles.list}>
        <SectionList sections={sections} keyOf={({ meetingid }) => meetingid} rowHeight={44} row={row} />
      </div>
    </div>
  );
}
