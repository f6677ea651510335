import { navigation } from '../../core/navigation';
import { MyTextButton } from '../../ui/small/buttons';
import { homeOrSignInPage } from '../login/pushToWelcomeLogin';
import styles from './GoToClientPage.module.css';

/** The host app opens this page. Its button opens the application. */
export default function GoToClientPage() {
  return (
    <main class={styles.page}>
      <MyTextButton onClick={() => navigation.replaceAll(homeOrSignInPage())}>进入客户端</MyTextButton>
    </main>
  );
}
