import { Cloud, Info, Video } from 'lucide';
import { useCallback } from 'preact/hooks';
import { nameOfDay } from '../../core/dates';
import { navigation } from '../../core/navigation';
import { MarkedText } from '../../ui/lists/MarkedText';
import { SectionList } from '../../ui/lists/SectionList';
import { Icon } from '../../ui/small/Icon';
import styles from './Recordings.module.css';
import type { Recording } from './recordedMeetings';

interface Props {
  recording: Recording;
  /** Marked in its theme. */
  searched: string;
}

/** A recorded meeting in a list of them. */
function RecordCell({ recording: { seqid, starttime: time, start, theme = '' }, searched }: Props) {
  return (
    <button
      type="button"
      class={styles.cell}
      onClick={() => void navigation.open('/RecordDetail', { seqid, time, theme })}
    >
      <span class={styles.file}>
        <Icon icon={Video} />
        <Icon icon={Cloud} size={14} class={styles.place} />
      </span>
      <span class={styles.theme}>
        <MarkedText text={theme} mark={searched} />
      </span>
      {start ? nameOfDay(start) : '未知'}
      <Icon icon={Info} class={styles.info} />
    </button>
  );
}

export function Recordings({
  recordings,
  searched = '',
}: {
  recordings: readonly Recording[];
  searched?: string;
}) {
  const row = useCallback(
    (recording: Recording) => <RecordCell recording={recording} searched={searched} />,
    [searched],
  );
  return (
    <SectionList
      sections={[{ items: recordings }]}
      keyOf={({ seqid = '' }) => seqid}
      rowHeight={60}
      row={row}
    />
  );
}
