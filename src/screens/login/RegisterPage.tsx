import { navigation, type Page } from '../../core/navigation';
import { LoginTitleView } from '../../ui/fields/LoginInputView';
import { LoginFrame } from './LoginFrame';
import { PhoneEntry } from './PhoneEntry';

const openCodePage = (telKey: string) =>
  navigation.open('/inputCodePage', { telKey, typeKey: 'MessageCodeRegistered' });

export default function RegisterPage({ page }: { page: Page<'/resgister'> }) {
  return (
    <LoginFrame page={page}>
      <LoginTitleView title="注册" subTitle="注册后使用更多服务" />
      <PhoneEntry next={openCodePage} agreementLast />
    </LoginFrame>
  );
}
