import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/overlays/alerts';
import { topPageSignal } from '../../ui/overlays/Layers';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { type CodeLoginType, verifyOwnPhone } from '../login/codeFlows';

const verifyAfterQuestion = (content: string, confirm: string, typeKey: CodeLoginType) => async () => {
  const question = { title: '提示', content, confirm, cancel: '取消' };
  if (await showAlert(question, topPageSignal())) verifyOwnPhone(typeKey);
};

const changePhone = verifyAfterQuestion(
  '更换账号后，该账号和企业通讯录号码均改变',
  '更换',
  'MessageModifyAccountSelfPhone',
);
const closeAccount = verifyAfterQuestion(
  '注销账号后，该账号下的所有信息将清除，再次注册后不再保留记录',
  '注销',
  'MessageCancellationAccount',
);

export default function AccountSafetyPage() {
  return (
    <TitledPage title="账号与安全">
      <RowSection
        rows={[
          { title: '更换账号', rightTitle: userDefault.userTel.value, onPressed: changePhone },
          { title: '修改登录密码', onPressed: () => verifyOwnPhone('MessageSelfResetPassword') },
        ]}
      />
      <RowSection rows={[{ title: '注销账号', isAction: true, onPressed: closeAccount }]} />
    </TitledPage>
  );
}
