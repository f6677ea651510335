import type { ComponentChildren } from 'preact';
import { isNetworkAvailable } from '../../core/network';
import styles from './BaseScaffold.module.css';

/** A page's frame that says so while there is no network. */
export const BaseScaffold = ({ children }: { children: ComponentChildren }) => (
  <div class={styles.scaffold}>
    {!isNetworkAvailable.value && (
      <p class={styles.banner} role="alert">
        网络连接异常，请检查网络
      </p>
    )}
    <div class={styles.body}>{children}</div>
  </div>
);
