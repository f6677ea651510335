import { useSignal } from '@preact/signals';
import { LoginInputView } from '../../ui/fields/LoginInputView';
import { MyTextButton } from '../../ui/small/buttons';
import { CheckBox } from '../../ui/small/CheckBox';
import styles from './PhoneEntry.module.css';
import { PrivacyPolicy } from './privacyPolicy';

interface Props {
  next: (tel: string) => void;
  agreementLast?: boolean;
}

/** Takes a phone number and the consent to the privacy policy. */
export function PhoneEntry({ next, agreementLast }: Props) {
  const tel = useSignal('');
  const isAgree = useSignal(false);
  const nextBtnAble = tel.value !== '' && isAgree.value;
  const goOn = () => nextBtnAble && next(tel.value);
  const updateIsAgree = (agreed: boolean) => {
    isAgree.value = agreed;
  };

  const agreement = (
    <p class={styles.agreement}>
      <CheckBox checked={isAgree.value} onChange={updateIsAgree}>
        我已阅读并同意
      </CheckBox>
      <PrivacyPolicy />
    </p>
  );
  return (
    <>
      <LoginInputView text={tel} placeholder="请输入手机号/座机号" isDigital onSubmit={goOn} />
      {!agreementLast && agreement}
      <MyTextButton disabled={!nextBtnAble} onClick={goOn}>
        下一步
      </MyTextButton>
      {agreementLast && agreement}
    </>
  );
}
