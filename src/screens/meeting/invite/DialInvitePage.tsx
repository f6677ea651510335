import { Delete, Phone } from 'lucide';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { activeScope } from '../../../ui/focus/controls';
import { IgnoreEarlyTaps } from '../../../ui/focus/IgnoreEarlyTaps';
import { showPopMenu } from '../../../ui/overlays/popMenu';
import { Panel } from '../../../ui/pages/Panel';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { Icon } from '../../../ui/small/Icon';
import { inMeeting } from '../inMeeting';
import styles from './DialInvitePage.module.css';
import { DialInviteViewModel } from './DialInviteViewModel';

const KEYS = ['1', '2ABC', '3DEF', '4GHI', '5JKL', '6MNO', '7PQRS', '8TUV', '9WXYZ', '*', '0.', '#'].map(
  ([digit = '', ...letters]) => ({ digit, letters: letters.join('') }),
);

/**
 * Lets the user type and paste the number. A typed digit moves the focus to the call button, so that Enter calls. Keys
 * are ignored while another page covers the dial pad.
 */
function handleKeyboard(model: DialInviteViewModel, call: HTMLElement | null, abortSignal: AbortSignal) {
  const isOnTop = () => activeScope().contains(call);
  const type = (event: KeyboardEvent) => {
    if (!isOnTop() || event.ctrlKey || event.metaKey || event.altKey) return;
    if (KEYS.some(({ digit }) => digit === event.key)) {
      model.changeInputValue(event.key);
      call?.focus({ preventScroll: true });
    } else if (event.key === 'Backspace') model.deleteInputValue();
  };
  window.addEventListener('keydown', type, { signal: abortSignal });
  const paste = (event: ClipboardEvent) => {
    if (isOnTop()) model.paste(event.clipboardData?.getData('text') ?? '');
  };
  window.addEventListener('paste', paste, { signal: abortSignal });
}

interface KeyProps {
  digit: string;
  letters: string;
  type: (digit: string) => void;
}

/**
 * Types its digit as soon as the finger touches it, so that no digit is lost if the user types with two thumbs. Enter
 * and screen readers cause only a click, whose `detail` is 0.
 */
const Key = ({ digit, letters, type }: KeyProps) => (
  <button
    type="button"
    class={styles.key}
    data-autofocus={digit === '1' ? '' : undefined}
    onPointerDown={() => type(digit)}
    onClick={({ detail }) => detail === 0 && type(digit)}
  >
    {digit}
    <small>{letters}</small>
  </button>
);

/** A dial pad that invites a phone number. */
export default inMeeting<'/DialInvite'>(({ page, meeting }) => {
  const [model] = useState(
    () => new DialInviteViewModel(meeting.invitations, page.signal, () => page.close(1)),
  );
  const call = useRef<HTMLButtonElement>(null);
  // a layout effect, so that no digit is lost if the user types at once
  useLayoutEffect(() => handleKeyboard(model, call.current, page.signal), [model, page]);
  return (
    <Panel page={page} title="手机号邀请" showDivider={false} class={styles.page}>
      <button
        type="button"
        class={styles.number}
        style={{ fontSize: `calc(${model.fontSize} * var(--dw) * var(--font))` }}
        aria-label={`手机号 ${model.inputValue}`}
        onClick={(event) => showPopMenu(event.currentTarget, [{ title: '粘贴', run: model.clickPasteBtn }])}
      >
        {model.showValue}
      </button>
      <div class={styles.keys}>
        {KEYS.map((key) => (
          <Key key={key.digit} {...key} type={model.changeInputValue} />
        ))}
        <button
          ref={call}
          type="button"
          class={`${styles.key} ${styles.call}`}
          aria-label="呼叫"
          onClick={model.clickedDialBtn}
        >
          <Icon icon={Phone} size={32} />
        </button>
        {model.inputValue.value && (
          <MyOnlyIconButton
            icon={Delete}
            size={30}
            label="删除"
            class={styles.delete}
            onClick={model.clickedDelete}
            onPointerDown={model.longPressDelete}
            onPointerUp={model.cancelLongPressDelete}
            onPointerLeave={model.cancelLongPressDelete}
          />
        )}
      </div>
      {/* the second tap of a double tap on the previous page would type a digit */}
      <IgnoreEarlyTaps />
    </Panel>
  );
});
