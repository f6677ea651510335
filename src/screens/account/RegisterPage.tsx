import { navigation, type Page } from '../../core/navigation';
import { LoginTitleView } from '../../ui/fields/LoginInputView';
import { PhoneEntry } from './PhoneEntry';
import { SignInPage } from './SignInPage';

const askForCode = (telKey: string) =>
  navigation.open('/inputCodePage', { telKey, typeKey: 'MessageCodeRegistered' });

export default function RegisterPage({ page }: { page: Page<'/resgister'> }) {
  return (
    <SignInPage page={page}>
      <LoginTitleView title="注册" subTitle="注册后使用更多服务" />
      <PhoneEntry next={askForCode} agreementLast />
    </SignInPage>
  );
}
