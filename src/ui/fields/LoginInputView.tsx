import type { ComponentChildren } from 'preact';
import styles from './LoginInputView.module.css';
import { MyTextField, type TextFieldProps } from './MyTextField';
import { formatPhone, MASKS } from './mask';

type FieldProps = 'text' | 'mask' | 'autocomplete' | 'isPassword' | 'isShowClear' | 'onSubmit';

interface Props extends Pick<TextFieldProps, FieldProps> {
  placeholder: string;
  /** A phone number, shown in groups. */
  isDigital?: boolean;
  errorStr?: string;
  /** What stands below the line when nothing can be wrong. */
  note?: string;
  autoFocus?: boolean;
  /** A control beside the field. */
  right?: ComponentChildren;
}

/** A row of the sign-in pages: account, password or code; what is wrong with it stands below its line. */
export function LoginInputView({
  placeholder,
  isDigital,
  errorStr,
  note,
  autoFocus = true,
  right,
  ...field
}: Props) {
  const filled = field.text.value !== '';
  return (
    <div class={styles.row}>
      <div class={styles.field}>
        <MyTextField
          mask={isDigital ? MASKS.phone : undefined}
          autocomplete={isDigital ? 'tel' : undefined}
          isShowClear="always"
          {...field}
          class={styles.input}
          hintText={placeholder}
          maxL={16}
          inputType={isDigital ? 'tel' : undefined}
          autoFocus={autoFocus}
        />
        {right}
      </div>
      <div class={`${styles.line} ${filled ? styles.filled : ''}`} />
      {note ? (
        <p class={styles.note}>{note}</p>
      ) : (
        <p class={styles.error} role="alert">
          {filled && errorStr}
        </p>
      )}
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
  subTitle: ComponentChildren;
  tel?: string;
}) => (
  <div class={styles.title}>
    <h1>{title}</h1>
    <p>
      {subTitle} {tel && <span>{formatPhone(tel)}</span>}
    </p>
  </div>
);
