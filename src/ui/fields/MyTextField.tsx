import { type Signal, useSignal } from '@preact/signals';
import { Eye, EyeOff, X } from 'lucide';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { focusOn } from '../focus/controls';
import { Icon } from '../small/Icon';
import styles from './MyTextField.module.css';
import { digitsFor, masked } from './mask';

type Field = HTMLInputElement | HTMLTextAreaElement;

export interface TextFieldProps {
  /**
   * The text of the field, or only its digits if there is a `mask`. While an input method is composing a word, a
   * single-line field doesn't update it, unless it is a password.
   */
  text: Signal<string>;
  /** The placeholder. Also the accessible name, unless there is a `label`. */
  hintText: string;
  label?: string;
  /** Shown behind the text, for example 秒. For single-line fields. */
  unit?: string;
  /** The maximum length. Ignored if there is a `mask`. */
  maxL?: number;
  /** A pattern of `MASKS`. */
  mask?: string;
  inputType?: 'text' | 'numeric' | 'tel' | 'email' | 'url';
  autocomplete?: 'tel' | 'current-password' | 'new-password' | 'one-time-code';
  /** The field grows with its text up to this number of lines, then it scrolls. */
  maxLines?: number;
  /** Shows how many of the `maxL` characters are used. */
  isShowCount?: boolean;
  /** An eye button shows and hides the text. `shownAtFirst`: the text is visible at first. */
  isPassword?: boolean | 'shownAtFirst';
  /** Shows a button that empties the field, while the field has the focus or `always`. */
  isShowClear?: boolean | 'always';
  autoFocus?: boolean;
  /** Called on Enter or the keyboard's action key. Without it, Enter starts a new line in a multi-line field. */
  onSubmit?: (text: string) => void;
  onFocus?: (isFocused: boolean) => void;
  class?: string;
}

/** Formats the text of a field by its mask and keeps the caret behind the same digit. Returns the digits. */
function applyMask(field: Field, mask: string): string {
  const digitsBeforeCaret = digitsFor(mask, field.value.slice(0, field.selectionStart ?? undefined));
  const digits = digitsFor(mask, field.value);
  const shown = masked(mask, digits);
  if (field.value !== shown) {
    field.value = shown;
    const caret = Math.min(shown.length, masked(mask, digitsBeforeCaret).length);
    field.setSelectionRange(caret, caret);
  }
  return digits;
}

/** Replaces the text of a field. The caret keeps its distance from the end. */
function setText(field: Field, text: string) {
  if (field.value === text) return;
  const caret = Math.max(0, text.length - field.value.length + (field.selectionEnd ?? field.value.length));
  field.value = text;
  field.setSelectionRange(caret, caret);
}

/** A text field without a border. */
export function MyTextField(props: TextFieldProps) {
  const { text, hintText, maxL, mask, maxLines = 1, isPassword, isShowClear, onSubmit, onFocus } = props;
  const field = useRef<Field>(null);
  /** While an input method is composing: the text that was reported last. */
  const composing = useRef<string | undefined>(undefined);
  const isHidden = useSignal(isPassword === true);
  const isMultiLine = maxLines > 1;

  const reportText = () => {
    const isComposing = composing.current !== undefined;
    if (isComposing && !isMultiLine && !isPassword) return;
    const input = field.current as Field;
    text.value = mask ? applyMask(input, mask) : input.value;
    if (isComposing) composing.current = text.value;
  };
  // Keeps the text that an input method is composing, unless the parent component has changed `text` meanwhile.
  if (composing.current !== text.value) composing.current = undefined;
  const shown = mask ? masked(mask, text.value) : text.value;
  const value = composing.current === undefined ? shown : field.current?.value;
  useLayoutEffect(() => setText(field.current as Field, value ?? ''));
  const commonAttributes = {
    placeholder: hintText,
    'aria-label': props.label ?? hintText,
    maxLength: mask ? undefined : maxL,
    inputMode: props.inputType ?? (mask ? 'numeric' : undefined),
    autocomplete: props.autocomplete ?? 'off',
    spellcheck: false,
    // Otherwise a phone starts passwords and email addresses with a capital letter.
    autocapitalize: 'off' as const,
    onInput: reportText,
    onCompositionStart: () => {
      composing.current = text.value;
    },
    onCompositionEnd: () => {
      composing.current = undefined;
      reportText();
    },
    onFocus: () => onFocus?.(true),
    onBlur: () => onFocus?.(false),
  };
  const focusAttributes = { 'data-autofocus': props.autoFocus ? '' : undefined, 'data-framed': '' };

  return (
    <form
      class={`${styles.field} ${isMultiLine ? styles.grows : ''} ${props.class ?? ''}`}
      {...(isMultiLine && { style: { '--lines': maxLines }, 'data-text': value })}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit?.(text.value);
      }}
    >
      {props.unit && value && (
        <span class={styles.unit}>
          <i>{value}</i> {props.unit}
        </span>
      )}
      {isMultiLine ? (
        <textarea
          {...commonAttributes}
          {...focusAttributes}
          ref={field as never}
          rows={1}
          enterkeyhint={onSubmit ? 'send' : undefined}
          onKeyPress={(event) => {
            if (!onSubmit || event.key !== 'Enter' || event.shiftKey) return;
            event.preventDefault();
            onSubmit(text.value);
          }}
        />
      ) : (
        <input
          {...commonAttributes}
          {...focusAttributes}
          ref={field as never}
          type={(isHidden.value ? 'password' : 'text') as 'text'}
          enterkeyhint={onSubmit ? 'done' : undefined}
        />
      )}
      {isShowClear && (
        <button
          type="button"
          class={`${styles.clear} ${isShowClear === 'always' ? styles.always : ''}`}
          aria-label="清除"
          data-harm
          onClick={() => {
            text.value = '';
            focusOn(field.current as Field);
          }}
        >
          <Icon icon={X} size={12} />
        </button>
      )}
      {isPassword && (
        <button
          type="button"
          aria-label={isHidden.value ? '显示密码' : '隐藏密码'}
          data-switch={isHidden.value}
          onClick={() => {
            isHidden.value = !isHidden.value;
          }}
        >
          <Icon icon={isHidden.value ? EyeOff : Eye} />
        </button>
      )}
      {props.isShowCount && (
        <span class={styles.count}>
          {text.value.length}/{maxL}
        </span>
      )}
      <span class={styles.frame} data-frame />
    </form>
  );
}
