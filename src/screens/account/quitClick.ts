import { loginOut } from '../../api/account';
import { showAlert } from '../../ui/overlays/alerts';
import { topPageSignal } from '../../ui/overlays/Layers';
import { pushToWelcomeLogin } from '../login/pushToWelcomeLogin';

const QUESTION = {
  title: '提示',
  content: '退出登录不会删除任何历史记录，下次登录依然可以使用本账号',
  confirm: '退出',
  cancel: '取消',
};

/** Signs the user out if they confirm it. */
export async function quitClick() {
  if (!(await showAlert(QUESTION, topPageSignal()))) return;
  loginOut();
  pushToWelcomeLogin();
}
