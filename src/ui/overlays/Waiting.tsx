import { LoadingDialog } from './busy';
import styles from './Waiting.module.css';

/** A loading indicator in place of content that is still loading. */
export const Waiting = ({ title = '加载中...' }: { title?: string }) => (
  <div class={styles.waiting} data-loading>
    <LoadingDialog title={title} />
  </div>
);
