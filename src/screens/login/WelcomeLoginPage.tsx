import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { LoginTitleView } from '../../ui/fields/LoginInputView';
import { formatPhone } from '../../ui/fields/mask';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { LoginFrame } from './LoginFrame';
import { PasswordSignIn } from './PasswordSignIn';

/** The first sign-in page if this device knows the user's phone number. */
export default function WelcomeLoginPage({ page }: { page: Page<'/welcomeLogin'> }) {
  const [tel] = useState(userDefault.userTel.value ?? '');
  return (
    <LoginFrame page={page} isFirst>
      <LoginTitleView
        title="欢迎回来"
        subTitle={
          <>
            账号 <span>{formatPhone(tel, 11)}</span>
          </>
        }
      />
      <PasswordSignIn
        page={page}
        tel={tel}
        register={<MyOnlyTextButton onClick={() => navigation.open('/resgister')}>注册</MyOnlyTextButton>}
        switchAccount={
          <MyOnlyTextButton onClick={() => navigation.replaceTop('/login')}>切换账号</MyOnlyTextButton>
        }
      />
    </LoginFrame>
  );
}
