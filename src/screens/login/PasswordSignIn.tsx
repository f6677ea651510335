import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { passwordLogin } from '../../api/account';
import { navigation, type Page } from '../../core/navigation';
import { LoginInputView } from '../../ui/fields/LoginInputView';
import { topPageSignal } from '../../ui/overlays/Layers';
import { showNotice } from '../../ui/overlays/notice';
import { MyOnlyTextButton, MyTextButton } from '../../ui/small/buttons';
import { request } from '../request';
import type { CodeLoginType } from './codeFlows';
import { Links, Spacer } from './LoginFrame';

interface Props {
  page: Pick<Page, 'signal'>;
  tel: string;
  register?: ComponentChildren;
  switchAccount?: ComponentChildren;
}

/** Signs in with a known phone number, by password or code. */
export function PasswordSignIn({ page, tel, register, switchAccount }: Props) {
  const password = useSignal('');
  const openCodePage = (typeKey: CodeLoginType) => () =>
    void navigation.open('/inputCodePage', { telKey: tel, typeKey });
  const [login] = useState(() =>
    request(
      page,
      () => passwordLogin({ name: tel, password: password.value }),
      () => {
        // on a slow network, the user may have chosen 短信登录 meanwhile
        if (topPageSignal() === page.signal) openCodePage('MessageTwoFactorAuth')();
      },
    ),
  );
  return (
    <>
      <LoginInputView
        text={password}
        placeholder="请输入密码"
        isPassword
        autocomplete="current-password"
        onSubmit={() => password.value && login()}
      />
      <MyTextButton disabled={!password.value} onClick={login}>
        登录
      </MyTextButton>
      <Links>
        {register}
        <Spacer />
        <MyOnlyTextButton onClick={openCodePage('MessageCodeLogin')}>短信登录</MyOnlyTextButton>
        <hr />
        <MyOnlyTextButton onClick={() => showNotice('功能暂未实现', 'fail')}>语音登录</MyOnlyTextButton>
      </Links>
      <Links atEnd>
        <MyOnlyTextButton onClick={openCodePage('MessageCodeResetPwd')}>忘记密码</MyOnlyTextButton>
        {switchAccount && <hr />}
        {switchAccount}
      </Links>
    </>
  );
}
