import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { LoginInputView, LoginTitleView } from '../../ui/fields/LoginInputView';
import { MyTextButton } from '../../ui/small/buttons';
import { LoginFrame } from './LoginFrame';
import { PASSWORD_HINT } from './passwordRule';
import { SetPwdViewModel } from './SetPwdViewModel';

const TEXTS = {
  Registered: { title: '设置密码', button: '下一步' },
  Forget: { title: '重置密码', button: '下一步' },
  Reset: { title: '重置密码', button: '完成' },
};

export default function SetPwdPage({ page }: { page: Page<'/setPwd'> }) {
  const [vm] = useState(() => new SetPwdViewModel(page));
  const { type } = page.args;
  const { title, button } = TEXTS[type];
  const submit = () => vm.nextBtnAble.value && vm.clickNextBtn();
  // the code has signed the user in, so Back doesn't return to the sign-in pages
  if (type !== 'Reset')
    page.onBack = () => {
      navigation.replaceAll('/bottomTabbar');
      return true;
    };
  return (
    <LoginFrame page={page}>
      <LoginTitleView title={title} subTitle={PASSWORD_HINT} />
      <LoginInputView
        text={vm.password}
        placeholder="请输入密码"
        isPassword
        autocomplete="new-password"
        errorStr={vm.inputErrorStr.value}
      />
      <LoginInputView
        text={vm.confirmation}
        placeholder="确认密码"
        isPassword
        autocomplete="new-password"
        errorStr={vm.confirmInputErrorStr.value}
        autoFocus={false}
        onSubmit={submit}
      />
      <MyTextButton disabled={!vm.nextBtnAble.value} onClick={vm.clickNextBtn}>
        {button}
      </MyTextButton>
    </LoginFrame>
  );
}
