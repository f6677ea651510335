import { Cloud, Video } from 'lucide';
import { useCallback } from 'preact/hooks';
import { nameOfDay } from '../../core/dates';
import { navigation } from '../../core/navigation';
import { InfoRow } from '../../ui/lists/InfoRow';
import { MarkedText } from '../../ui/lists/MarkedText';
import { SectionList } from '../../ui/lists/SectionList';
import { Icon } from '../../ui/small/Icon';
import styles from './Recordings.module.css';
import type { RecordedMeeting } from './recordedMeetings';

interface Props {
  recording: RecordedMeeting;
  /** The search text, which is highlighted in the name of the meeting. */
  searched: string;
}

/** The row of a recorded meeting. */
const RecordCell = ({ recording: { seqid, starttime: time, start, theme = '' }, searched }: Props) => (
  <InfoRow
    sign={
      <span class={styles.file}>
        <Icon icon={Video} />
        <Icon icon={Cloud} size={14} class={styles.cloud} />
      </span>
    }
    note={start ? nameOfDay(start) : '未知'}
    onPressed={() => void navigation.open('/RecordDetail', { seqid, time, theme })}
  >
    <MarkedText text={theme} mark={searched} />
  </InfoRow>
);

export function Recordings({
  recordings,
  searched = '',
}: {
  recordings: readonly RecordedMeeting[];
  searched?: string;
}) {
  const row = useCallback(
    (recording: RecordedMeeting) => <RecordCell recording={recording} searched={searched} />,
    [searched],
  );
  return (
    <SectionList
      sections={[{ items: recordings }]}
      keyOf={({ seqid = '' }) => seqid}
      rowHeight={60}
      lineFrom={64}
      row={row}
    />
  );
}
