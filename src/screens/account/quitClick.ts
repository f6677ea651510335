import { loginOut } from '../../api/account';
import { showAlert } from '../../ui/above/alerts';
import { pushToWelcomeLogin } from './pushToWelcomeLogin';

/** Signs out, after asking. */
export async function quitClick() {
  const sure = await showAlert({
    title: '提示',
    content: '退出登录不会删除任何历史记录，下次登录依然可以使用本账号',
    confirm: '退出',
    cancel: '取消',
  });
  if (!sure) return;
  loginOut();
  pushToWelcomeLogin();
}
