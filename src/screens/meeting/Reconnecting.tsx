import type { Meeting } from '../../meeting/Meeting';
import styles from './Reconnecting.module.css';

/** A status message in the middle of the screen. With `isDelayed` it appears only after 0.8 s. */
export const StatusText = ({ children, isDelayed }: { children: string; isDelayed?: boolean }) => (
  <p class={`${styles.status} ${isDelayed ? styles.delayed : ''}`} role="status">
    {children}
  </p>
);

/** Shown while the client reconnects to the SFU. Meanwhile, other members neither see nor hear the user. */
export const Reconnecting = ({ meeting }: { meeting: Meeting }) =>
  /reconnecting|disconnected/.test(meeting.roomClient.engine.connectionState.value) ? (
    <StatusText isDelayed>重新连接中，请等待...</StatusText>
  ) : null;
