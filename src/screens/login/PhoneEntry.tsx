import { useSignal } from '@preact/signals';
import { LoginInputView } from '../../ui/fields/LoginInputView';
import { MyTextButton } from '../../ui/small/buttons';
import { CheckBox } from '../../ui/small/CheckBox';
import styles from './PhoneEntry.module.css';
import { PrivacyPolicy } from './privacyPolicy';

interface Props {
  initialTel?: string;
  next: (tel: string) => void;
  agreementLast?: boolean;
}

/** Asks for a phone number and the consent to the privacy policy. */
export function PhoneEntry({ initialTel = '', next, agreementLast }: Props) {
  const tel = useSignal(initialTel);
  const isAgree = useSignal(false);
  const canSubmit = tel.value !== '' && isAgree.value;
  const submit = () => canSubmit && next(tel.value);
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
      <LoginInputView text={tel} placeholder="请输入手机号/座机号" isDigital onSubmit={submit} />
      {!agreementLast && agreement}
      <MyTextButton disabled={!canSubmit} onClick={submit}>
        下一步
      </MyTextButton>
      {agreementLast && agreement}
    </>
  );
}
