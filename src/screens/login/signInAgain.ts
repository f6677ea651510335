import { SESSION_EXPIRED } from '../../api/failures';
import { session } from '../../core/session';
import { showAlert } from '../../ui/overlays/alerts';
import { pushToWelcomeLogin } from './pushToWelcomeLogin';

/** Reports that the sign-in has expired, and opens the sign-in pages. */
export async function signInAgain() {
  await showAlert({ title: SESSION_EXPIRED.msg, confirm: '确定' });
  session.signOut();
  pushToWelcomeLogin();
}
