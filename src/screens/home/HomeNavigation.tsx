import { userDefault } from '../../core/UserDefault';
import styles from './HomeNavigation.module.css';

/** The home page's bar: who is signed in. */
export const HomeNavigation = ({ showDrawer }: { showDrawer: () => void }) => (
  <header class={styles.bar}>
    <button type="button" class={styles.user} onClick={showDrawer}>
      {userDefault.userName.value}
    </button>
  </header>
);
