import { MessagesSquare } from 'lucide';
import { useCallback } from 'preact/hooks';
import type { ChatDataModel } from '../../../api/records/member';
import { isKeyboardOpen } from '../../../core/screen';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { GrowingList } from '../../../ui/lists/GrowingList';
import { MessageBubble } from './MessageBubble';
import styles from './MessageList.module.css';

/** Whoever goes on writing to the same people needs to be named once. */
const beginsAnew = (message: ChatDataModel, above: ChatDataModel | undefined) =>
  (['sender', 'receiver', 'msg_to_type'] as const).some((key) => message[key] !== above?.[key]);

interface Props {
  messages: readonly ChatDataModel[];
  /** The person's own id among the senders. */
  self: string;
  /** All is for everybody: each message of others says who wrote it, and the own ones say nothing. */
  isPublic?: boolean;
}

/** What was written in a chat, the newest at the end. */
export function MessageList({ messages, self, isPublic }: Props) {
  const isOwn = useCallback(({ sender }: ChatDataModel) => sender === self, [self]);
  const row = useCallback(
    (message: ChatDataModel, above: ChatDataModel | undefined) => {
      const begins = beginsAnew(message, above);
      const hasTitle = isPublic ? !isOwn(message) : begins;
      return <MessageBubble message={message} isOwn={isOwn(message)} isApart={begins} hasTitle={hasTitle} />;
    },
    [isOwn, isPublic],
  );
  if (messages.length) return <GrowingList label="聊天" items={messages} row={row} isOwn={isOwn} />;
  return (
    <div class={styles.empty}>
      {!isKeyboardOpen.value && <EmptyView icon={MessagesSquare} text="暂无聊天内容" />}
    </div>
  );
}
