import { Lock, SendHorizontal, Users } from 'lucide';
import { useEffect } from 'preact/hooks';
import type { Draft } from '../../../meeting/Draft';
import { MyTextField } from '../../../ui/fields/MyTextField';
import { showNotice } from '../../../ui/overlays/notice';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { Icon } from '../../../ui/small/Icon';
import { Spinner } from '../../../ui/small/Spinner';
import styles from './ChatInputBar.module.css';

/** The receiver of the next message, as the input bar shows it. */
export interface Receiver {
  id: string;
  name: string;
  isPrivate?: boolean;
  /** The notice to show instead of sending, for example because the receiver has left. */
  blockedReason?: string;
}

interface Props {
  draft: Draft;
  receiver: Receiver;
  /** Returns whether the message was sent. */
  send: (text: string) => Promise<boolean>;
  /** Opens the choice of another receiver. Without it, the receiver can't be changed. */
  onChoose?: () => void;
  /** Whether Enter sends the message. Otherwise it begins a new line. */
  sendsByKey?: boolean;
  isDisabled?: boolean;
}

export function ChatInputBar({ draft, receiver, send, onChoose, sendsByKey, isDisabled }: Props) {
  const press = () => {
    if (isDisabled || !draft.text.value) return;
    if (receiver.blockedReason) return void showNotice(receiver.blockedReason, 'warning');
    if (!draft.press(receiver.id, send))
      void showNotice(`消息将发送给${receiver.name}，再次点击即可发送`, 'warning');
  };
  useEffect(() => () => draft.setComposing(false), [draft]);
  const line = (
    <>
      发送消息给 <b>{receiver.name}</b>
      {onChoose && <b> ＞</b>}
    </>
  );
  return (
    <div class={`${styles.bar} ${receiver.isPrivate ? styles.private : ''}`}>
      <div class={styles.row}>
        <div
          class={styles.box}
          onInput={() => draft.writtenFor(receiver.id)}
          onCompositionStart={() => draft.setComposing(true)}
          onCompositionEnd={() => draft.setComposing(false)}
        >
          <Icon icon={receiver.isPrivate ? Lock : Users} />
          <MyTextField
            text={draft.text}
            hintText="输入消息..."
            maxLines={5}
            onSubmit={sendsByKey ? press : undefined}
          />
          {draft.pendingCount.value > 0 && (
            <span class={styles.sending} role="status" aria-label="发送中">
              <Spinner />
            </span>
          )}
        </div>
        <MyOnlyIconButton
          icon={SendHorizontal}
          size={22}
          label="发送"
          class={draft.text.value ? styles.ready : styles.send}
          disabled={isDisabled}
          // keeps the focus in the field, so that the on-screen keyboard stays open
          onMouseDown={(event) => event.preventDefault()}
          onClick={press}
        />
      </div>
      {onChoose ? (
        <button type="button" class={styles.receiver} onClick={onChoose}>
          {line}
        </button>
      ) : (
        <p class={styles.receiver}>{line}</p>
      )}
    </div>
  );
}

/** Replaces the input bar while the user may not write. */
export const ChatClosed = () => <p class={styles.closed}>聊天功能已被禁用</p>;
