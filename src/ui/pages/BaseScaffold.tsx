import type { ComponentChildren } from 'preact';
import { isNetworkAvailable } from '../../core/network';
import styles from './BaseScaffold.module.css';

interface Props {
  /** Neither the banner nor the on-screen keyboard moves the content, because users draw on it. */
  isStill?: boolean;
  children: ComponentChildren;
}

/** The frame of a page. Shows a banner while there is no network. */
export const BaseScaffold = ({ isStill, children }: Props) => (
  <div class={`${styles.scaffold} ${isStill ? styles.still : ''}`}>
    {!isNetworkAvailable.value && (
      <p class={styles.banner} role="alert">
        网络连接异常，请检查网络
      </p>
    )}
    <div class={styles.body}>{children}</div>
  </div>
);
