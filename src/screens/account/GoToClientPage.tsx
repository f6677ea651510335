import { navigation } from '../../core/navigation';
import { MyTextButton } from '../../ui/small/buttons';
import styles from './GoToClientPage.module.css';

/** The host app opens this page. Its button opens the home page. */
export default function GoToClientPage() {
  return (
    <main class={styles.page}>
      <MyTextButton onClick={() => navigation.replaceAll('/bottomTabbar')}>进入客户端</MyTextButton>
    </main>
  );
}
