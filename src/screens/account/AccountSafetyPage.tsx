import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/overlays/alerts';
import { pageOnTop } from '../../ui/overlays/Layers';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import type { CodeLoginType } from '../login/codeFlows';

const askForCode = (typeKey: CodeLoginType) =>
  navigation.open('/inputCodePage', { telKey: userDefault.userTel.value ?? '', typeKey });

const askFirst = (content: string, confirm: string, typeKey: CodeLoginType) => async () => {
  const question = { title: '提示', content, confirm, cancel: '取消' };
  if (await showAlert(question, pageOnTop())) askForCode(typeKey);
};

const changePhone = askFirst(
  '更换账号后，该账号和企业通讯录号码均改变',
  '更换',
  'MessageModifyAccountSelfPhone',
);
const closeAccount = askFirst(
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
          { title: '修改登录密码', onPressed: () => askForCode('MessageSelfResetPssword') },
        ]}
      />
      <RowSection rows={[{ title: '注销账号', isAction: true, onPressed: closeAccount }]} />
    </TitledPage>
  );
}
