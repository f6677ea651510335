import { Lock, SendHorizontal, Users } from 'lucide';
import { useEffect } from 'preact/hooks';
import type { Draft } from '../../../meeting/Draft';
import { MyTextField } from '../../../ui/fields/MyTextField';
import { showNotice } from '../../../ui/overlays/notice';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { Icon } from '../../../ui/small/Icon';
import { Spinner } from '../../../ui/small/Spinner';
import styles from './ChatInputBar.module.css';

/** To whom the next words go. */
export interface Receiver {
  /** Tells it from all others. */
  id: string;
  name: string;
  isAlone?: boolean;
  /** Why nothing can be sent there now. */
  refusal?: string;
}

interface Props {
  draft: Draft;
  receiver: Receiver;
  /** Answers whether that went well. */
  send: (text: string) => Promise<boolean>;
  /** Lets people choose another receiver. */
  onChoose?: () => void;
  /** The keyboard sends too; else its Enter begins a new line. */
  sendsByKey?: boolean;
  /** Nothing can be sent yet. */
  rests?: boolean;
}

export function ChatInputBar({ draft, receiver, send, onChoose, sendsByKey, rests }: Props) {
  const press = () => {
    if (rests || !draft.text.value) return;
    if (receiver.refusal) return void showNotice(receiver.refusal, 'warning');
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
    <div class={`${styles.bar} ${receiver.isAlone ? styles.private : ''}`}>
      <div class={styles.row}>
        <div
          class={styles.box}
          onInput={() => draft.writtenFor(receiver.id)}
          onCompositionStart={() => draft.setComposing(true)}
          onCompositionEnd={() => draft.setComposing(false)}
        >
          <Icon icon={receiver.isAlone ? Lock : Users} />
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
          disabled={rests}
          // The field keeps the focus, and the keyboard stays open.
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

/** In its place while the person may not write. */
export const ChatClosed = () => <p class={styles.closed}>聊天功能已被禁用</p>;
