import { useEffect, useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { LoginInputView, LoginTitleView } from '../../ui/fields/LoginInputView';
import { focusAutofocus } from '../../ui/focus/scopes';
import { MyOnlyTextButton, MyTextButton } from '../../ui/small/buttons';
import styles from './InputCodePage.module.css';
import { InputCodePageViewModel } from './InputCodePageViewModel';
import { Links, LoginFrame, Spacer } from './LoginFrame';

/** Verifies a phone number with a code. The back key only ends the countdown; the back icon closes the page. */
export default function InputCodePage({ page }: { page: Page<'/inputCodePage'> }) {
  const [vm] = useState(() => new InputCodePageViewModel(page));
  useEffect(() => void navigation.prepare('/bottomTabbar'), []);
  page.onBack = () => {
    vm.stopCountdown();
    return true;
  };
  const { title, mainBtnTitle, rightBtnTitle = '语音验证码' } = vm.flow.value;
  const left = vm.secondsLeft.value;
  const getCode = async () => {
    await vm.clickGetVCode();
    if (vm.secondsLeft.value) focusAutofocus();
  };
  return (
    <LoginFrame page={page} back={vm.clickBack}>
      <LoginTitleView title={title} subTitle={vm.subTitle.value} tel={vm.tel} />
      <LoginInputView
        text={vm.code}
        placeholder="请输入验证码"
        mask="9999"
        autocomplete="one-time-code"
        isShowClear={isTv.value ? false : 'always'}
        errorStr={vm.errorStr.value}
        onSubmit={vm.clickMainBtnAction}
        right={
          left === undefined ? (
            <MyOnlyTextButton onClick={getCode}>
              {vm.wasRequested.value ? '重新获取' : '获取验证码'}
            </MyOnlyTextButton>
          ) : (
            <span class={styles.left}>{left}s</span>
          )
        }
      />
      <MyTextButton disabled={!vm.mainBtnAble.value} onClick={vm.clickMainBtnAction}>
        {mainBtnTitle}
      </MyTextButton>
      {rightBtnTitle && (
        <Links>
          <Spacer />
          {page.args.typeKey === 'MessageCodeLogin' && (
            <>
              <MyOnlyTextButton onClick={vm.clickBack}>密码登录</MyOnlyTextButton>
              <hr />
            </>
          )}
          <MyOnlyTextButton onClick={() => vm.clickRightBtnAction()}>{rightBtnTitle}</MyOnlyTextButton>
        </Links>
      )}
    </LoginFrame>
  );
}
