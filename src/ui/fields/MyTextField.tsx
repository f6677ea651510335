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
   * Follows what is typed, once an input method has finished; a password and a field of many lines don't wait for that.
   * With a mask its digits alone.
   */
  text: Signal<string>;
  /** Shown while the field is empty, and its name unless `label` is. */
  hintText: string;
  label?: string;
  maxL?: number;
  /** A pattern of `MASKS`. */
  mask?: string;
  inputType?: 'text' | 'numeric' | 'tel' | 'email' | 'url';
  /** What it holds, for browsers and keyboards that can help. */
  autocomplete?: 'tel' | 'current-password' | 'new-password' | 'one-time-code';
  /** It grows with its text up to so many lines, and then scrolls. */
  maxLines?: number;
  /** Says how much of `maxL` is written. */
  isShowCount?: boolean;
  /** Hides the text behind an eye button; `shownAtFirst` begins with it open. */
  isPassword?: boolean | 'shownAtFirst';
  /** A button that empties the field, while it is typed in or always. */
  isShowClear?: boolean | 'always';
  autoFocus?: boolean;
  /** Enter, or the keyboard's action key. Without it, Enter begins a new line where there are many. */
  onSubmit?: (text: string) => void;
  onFocus?: (has: boolean) => void;
  class?: string;
}

/** Brings what a field holds into the mask's form; the caret stays behind the same digit. Answers the digits. */
function rewrite(field: Field, mask: string, maxL = mask.length): string {
  const before = digitsFor(mask, field.value.slice(0, field.selectionStart ?? undefined));
  const shown = masked(mask, digitsFor(mask, field.value)).slice(0, maxL);
  if (field.value !== shown) {
    field.value = shown;
    const caret = Math.min(shown.length, masked(mask, before).length);
    field.setSelectionRange(caret, caret);
  }
  return digitsFor(mask, shown);
}

/** Puts another text into a field; the caret keeps its distance from the end. */
function put(field: Field, text: string) {
  if (field.value === text) return;
  const caret = Math.max(0, text.length - field.value.length + (field.selectionEnd ?? field.value.length));
  field.value = text;
  field.setSelectionRange(caret, caret);
}

/** A text field without a border of its own. */
export function MyTextField(props: TextFieldProps) {
  const { text, hintText, maxL, mask, maxLines = 1, isPassword, isShowClear, onSubmit, onFocus } = props;
  const field = useRef<Field>(null);
  /** While an input method composes: the text as it was last told. */
  const composing = useRef<string | undefined>(undefined);
  const hidden = useSignal(isPassword === true);
  const grows = maxLines > 1;

  const read = () => {
    const isComposing = composing.current !== undefined;
    if (isComposing && !grows && !isPassword) return;
    const input = field.current as Field;
    text.value = mask ? rewrite(input, mask, maxL) : input.value;
    if (isComposing) composing.current = text.value;
  };
  // What an input method is still composing stays as it is, unless somebody else has changed the text.
  if (composing.current !== text.value) composing.current = undefined;
  const shown = mask ? masked(mask, text.value) : text.value;
  const value = composing.current === undefined ? shown : field.current?.value;
  useLayoutEffect(() => put(field.current as Field, value ?? ''));
  const common = {
    placeholder: hintText,
    'aria-label': props.label ?? hintText,
    maxLength: mask ? undefined : maxL,
    inputMode: props.inputType ?? (mask ? 'numeric' : undefined),
    autocomplete: props.autocomplete ?? 'off',
    spellcheck: false,
    // else a phone begins passwords and addresses with a capital letter
    autocapitalize: 'off' as const,
    onInput: read,
    onCompositionStart: () => {
      composing.current = text.value;
    },
    onCompositionEnd: () => {
      composing.current = undefined;
      read();
    },
    onFocus: () => onFocus?.(true),
    onBlur: () => onFocus?.(false),
  };
  const focus = { 'data-autofocus': props.autoFocus ? '' : undefined, 'data-framed': '' };

  return (
    <form
      class={`${styles.field} ${grows ? styles.grows : ''} ${props.class ?? ''}`}
      {...(grows && { style: { '--lines': maxLines }, 'data-text': value })}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit?.(text.value);
      }}
    >
      {grows ? (
        <textarea
          {...common}
          {...focus}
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
          {...common}
          {...focus}
          ref={field as never}
          type={(hidden.value ? 'password' : 'text') as 'text'}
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
          aria-label={hidden.value ? '显示密码' : '隐藏密码'}
          data-switch={hidden.value}
          onClick={() => {
            hidden.value = !hidden.value;
          }}
        >
          <Icon icon={hidden.value ? EyeOff : Eye} />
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
