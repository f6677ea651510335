import { LoadingDialog } from './busy';
import styles from './Waiting.module.css';

/** Stands where something will, as long as that is on its way. */
export const Waiting = ({ title = '加载中...' }: { title?: string }) => (
  <div class={styles.waiting} data-loading>
    <LoadingDialog title={title} />
  </div>
);
