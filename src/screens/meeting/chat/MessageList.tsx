import { MessagesSquare } from 'lucide';
import { useCallback } from 'preact/hooks';
import type { ChatDataModel } from '../../../api/records/member';
import { isKeyboardOpen } from '../../../core/screen';
import { EmptyView } from '../../../ui/lists/EmptyView';
import { GrowingList } from '../../../ui/lists/GrowingList';
import { MessageBubble } from './MessageBubble';
import styles from './MessageList.module.css';

/** Whether the sender or the receiver differs from the previous message, so that both names are shown again. */
const startsNewGroup = (message: ChatDataModel, previous: ChatDataModel | undefined) =>
  (['sender', 'receiver', 'msg_to_type'] as const).some((key) => message[key] !== previous?.[key]);

interface Props {
  messages: readonly ChatDataModel[];
  /** Whether the user has sent the message. */
  isOwn: (message: ChatDataModel) => boolean;
  /** Whether all messages are for everyone. Then only the messages of others have a title. */
  isPublic?: boolean;
}

/** The messages of a chat, the newest at the end. */
export function MessageList({ messages, isOwn, isPublic }: Props) {
  const row = useCallback(
    (message: ChatDataModel, previous: ChatDataModel | undefined) => {
      const isNewGroup = startsNewGroup(message, previous);
      const hasTitle = isPublic ? !isOwn(message) : isNewGroup;
      return (
        <MessageBubble message={message} isOwn={isOwn(message)} hasGap={isNewGroup} hasTitle={hasTitle} />
      );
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
