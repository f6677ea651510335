import type { ComponentChildren } from 'preact';
import styles from './LoginInputView.module.css';
import { MyTextField, type TextFieldProps } from './MyTextField';
import { formatPhone, MASKS } from './mask';

type FieldProps = 'text' | 'mask' | 'autocomplete' | 'isPassword' | 'isShowClear' | 'onSubmit';

interface Props extends Pick<TextFieldProps, FieldProps> {
  placeholder: string;
  /** The field takes a phone number and shows it in groups of digits. */
  isDigital?: boolean;
  errorStr?: string;
  /** Shown below the field instead of an error message. */
  note?: string;
  autoFocus?: boolean;
  /** A control to the right of the field. */
  right?: ComponentChildren;
}

/** A text field of the sign-in pages, with room for an error message below. */
export function LoginInputView({
  placeholder,
  isDigital,
  errorStr,
  note,
  autoFocus = true,
  right,
  ...field
}: Props) {
  const isFilled = field.text.value !== '';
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
      <div class={`${styles.line} ${isFilled ? styles.filled : ''}`} />
      {note ? (
        <p class={styles.note}>{note}</p>
      ) : (
        <p class={styles.error} role="alert">
          {isFilled && errorStr}
        </p>
      )}
    </div>
  );
}

/** The title above these fields. Shows `tel` in groups of digits. */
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
