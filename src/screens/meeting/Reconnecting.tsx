import type { Meeting } from '../../meeting/Meeting';
import styles from './Reconnecting.module.css';

/** Says in the middle of everything what is under way; `isLate` only when that takes long. */
export const Word = ({ children, isLate }: { children: string; isLate?: boolean }) => (
  <p class={`${styles.word} ${isLate ? styles.late : ''}`} role="status">
    {children}
  </p>
);

/** Says so while the others neither see nor hear the person. The room also closes when the meeting simply ends. */
export const Reconnecting = ({ meeting }: { meeting: Meeting }) =>
  /reconnecting|disconnected/.test(meeting.roomClient.engine.connectionState.value) ? (
    <Word isLate>重新连接中，请等待...</Word>
  ) : null;
