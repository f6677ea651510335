import type { Page } from '../../core/navigation';
import { LoginTitleView } from '../../ui/fields/LoginInputView';
import { groupedPhone } from '../../ui/fields/mask';
import { PasswordSignIn } from './PasswordSignIn';
import { SignInPage } from './SignInPage';

export default function PwdLoginPage({ page }: { page: Page<'/passwordLogin'> }) {
  const { tel } = page.args;
  return (
    <SignInPage page={page}>
      <LoginTitleView
        title="密码登录"
        subTitle={
          <>
            请输入账号 <span>{groupedPhone(tel, 11)}</span> 不超过16位数的密码，数字、字母或二者结合
          </>
        }
      />
      <PasswordSignIn page={page} tel={tel} />
    </SignInPage>
  );
}
