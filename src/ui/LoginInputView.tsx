import styles from './LoginInputView.module.css';
import { MyTextField, type TextFieldProps } from './MyTextField';
import { groupedPhone, MASKS } from './mask';

interface Props extends Pick<TextFieldProps, 'text' | 'isPassword' | 'onSubmit'> {
  placeholder: string;
  /** A phone number, shown in groups. */
  isDigital?: boolean;
  errorStr?: string;
  autoFocus?: boolean;
}

/** The account or password row of the sign-in pages; what is wrong with it stands below its line. */
export function LoginInputView({ placeholder, isDigital, errorStr, autoFocus = true, ...field }: Props) {
  const filled = field.text.value !== '';
  return (
    <div class={styles.row}>
      <MyTextField
        {...field}
        class={styles.field}
        hintText={placeholder}
        maxL={16}
        mask={isDigital ? MASKS.phone : undefined}
        inputType={isDigital ? 'tel' : undefined}
        isShowClear="always"
        autoFocus={autoFocus}
      />
      <div class={`${styles.line} ${filled ? styles.filled : ''}`} />
      <p class={styles.error} role="alert">
        {filled && errorStr}
      </p>
    </div>
  );
}

/** The title block above those rows; `tel` is shown in groups. */
export const LoginTitleView = ({
  title,
  subTitle,
  tel,
}: {
  title: string;
  subTitle: string;
  tel?: string;
}) => (
  <div class={styles.title}>
    <h1>{title}</h1>
    <p>
      {subTitle} {tel && <span>{groupedPhone(tel)}</span>}
    </p>
  </div>
);
