import { navigation } from '../../core/navigation';
import { MyTextButton } from '../../ui/small/buttons';
import styles from './GoToClientPage.module.css';

/** The host opens it; it leads home. */
export default function GoToClientPage() {
  return (
    <main class={styles.page}>
      <MyTextButton onClick={() => navigation.replaceAll('/bottomTabbar')}>进入客户端</MyTextButton>
    </main>
  );
}
