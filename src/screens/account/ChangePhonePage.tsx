import { useSignal } from '@preact/signals';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { LoginInputView, LoginTitleView } from '../../ui/fields/LoginInputView';
import { MASKS, masked } from '../../ui/fields/mask';
import { showNotice } from '../../ui/overlays/notice';
import { MyTextButton } from '../../ui/small/buttons';
import { LoginFrame } from '../login/LoginFrame';

/** A number with fewer digits, such as an extension, is shown without groups. */
const MIN_GROUPED_DIGITS = 7;
const grouped = (tel = '') => (tel.length < MIN_GROUPED_DIGITS ? tel : masked(MASKS.phone, tel));

/** Asks for the new phone number, after the old one was verified. */
export default function ChangePhonePage({ page }: { page: Page<'/ChangePhone'> }) {
  const tel = useSignal('');
  const next = () => {
    if (tel.value === userDefault.userTel.value) void showNotice('新手机号与当前手机号相同', 'fail');
    else if (tel.value)
      void navigation.open('/inputCodePage', { telKey: tel.value, typeKey: 'MessageModifyAccount' });
  };
  return (
    <LoginFrame page={page}>
      <LoginTitleView
        title="修改账号"
        subTitle={
          <>
            你正在修改账号，请输入新手机号完成修改
            <br />
            当前手机号 <span>{grouped(userDefault.userTel.value)}</span>
          </>
        }
      />
      <LoginInputView
        text={tel}
        placeholder="请输入手机号/座机号"
        isDigital
        note="修改登录账号后，原账号将无法用于登录"
        onSubmit={next}
      />
      <MyTextButton disabled={!tel.value} onClick={next}>
        下一步
      </MyTextButton>
    </LoginFrame>
  );
}
