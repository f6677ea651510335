import { navigation, type Page } from '../../core/navigation';
import { LoginTitleView } from '../../ui/fields/LoginInputView';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { Links, LoginFrame } from './LoginFrame';
import { PhoneEntry } from './PhoneEntry';

/** The first sign-in page if this device knows no phone number. */
export default function LoginPage({ page }: { page: Page<'/login'> }) {
  return (
    <LoginFrame page={page} isFirst>
      <LoginTitleView title="登录" subTitle="登录后使用更多服务" />
      <PhoneEntry initialTel={page.args?.tel} next={(tel) => navigation.open('/passwordLogin', { tel })} />
      <Links>
        <MyOnlyTextButton onClick={() => navigation.open('/resgister')}>注册</MyOnlyTextButton>
      </Links>
    </LoginFrame>
  );
}
