import { formatToNormal5 } from '../../core/dates';
import { navigation } from '../../core/navigation';
import { InfoRow } from '../../ui/lists/InfoRow';
import { MarkedText } from '../../ui/lists/MarkedText';
import styles from './HistoryCell.module.css';
import { type PastMeeting, timeText } from './pastMeetings';

interface Props {
  meeting: PastMeeting;
  /** The search text, which is highlighted in the name of the meeting. */
  searched: string;
}

/** The row of a past meeting. */
export const HistoryCell = ({ meeting, searched }: Props) => (
  <InfoRow
    sign={
      <span class={styles.times}>
        <span>{timeText(meeting.start_time, formatToNormal5)}</span>
        <span>{timeText(meeting.end_time, formatToNormal5)}</span>
      </span>
    }
    onPressed={() => void navigation.open('/HistoryDetail', meeting)}
  >
    <MarkedText text={meeting.theme ?? ''} mark={searched} />
  </InfoRow>
);
