import { Info } from 'lucide';
import { formatToNormal5 } from '../../core/dates';
import { navigation } from '../../core/navigation';
import { MarkedText } from '../../ui/lists/MarkedText';
import { Icon } from '../../ui/small/Icon';
import styles from './HistoryCell.module.css';
import { type PastMeeting, timeText } from './pastMeetings';

interface Props {
  meeting: PastMeeting;
  /** Marked in its theme. */
  searched: string;
}

/** A past meeting in a list of them. */
export const HistoryCell = ({ meeting, searched }: Props) => (
  <button type="button" class={styles.cell} onClick={() => void navigation.open('/HistoryDetail', meeting)}>
    <span class={styles.times}>
      <span>{timeText(meeting.start_time, formatToNormal5)}</span>
      <span>{timeText(meeting.end_time, formatToNormal5)}</span>
    </span>
    <span class={styles.theme}>
      <MarkedText text={meeting.theme ?? ''} mark={searched} />
    </span>
    <Icon icon={Info} class={styles.info} />
  </button>
);
