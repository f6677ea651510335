import type { Page } from '../../core/navigation';
import { LoginTitleView } from '../../ui/fields/LoginInputView';
import { formatPhone } from '../../ui/fields/mask';
import { LoginFrame } from './LoginFrame';
import { PasswordSignIn } from './PasswordSignIn';

export default function PwdLoginPage({ page }: { page: Page<'/passwordLogin'> }) {
  const { tel } = page.args;
  return (
    <LoginFrame page={page}>
      <LoginTitleView
        title="密码登录"
        subTitle={
          <>
            请输入账号 <span>{formatPhone(tel, 11)}</span> 不超过16位数的密码，数字、字母或二者结合
          </>
        }
      />
      <PasswordSignIn page={page} tel={tel} />
    </LoginFrame>
  );
}
