import type { Meeting } from '../../../meeting/Meeting';
import styles from './Reconnecting.module.css';

/** Says so while the others neither see nor hear the person. */
export const Reconnecting = ({ meeting }: { meeting: Meeting }) =>
  meeting.roomClient.engine.connectionState.value === 'reconnecting' ? (
    <p class={styles.reconnecting} role="status">
      重新连接中，请等待...
    </p>
  ) : null;
