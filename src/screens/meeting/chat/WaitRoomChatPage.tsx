import type { Page } from '../../../core/navigation';
import { ChatFrame } from './ChatFrame';
import { ChatInputBar } from './ChatInputBar';
import { MessageList } from './MessageList';

const HOST = { id: 'host', name: '主持人', isPrivate: true };

/** The chat of a waiting member with the host. */
export default function WaitRoomChatPage({ page }: { page: Page<'/WaitRoomChat'> }) {
  const { chat } = page.args.meeting;
  return (
    <ChatFrame>
      <MessageList messages={chat.waitingChatList.value} isOwn={chat.isOwn} />
      <ChatInputBar
        draft={chat.draft}
        receiver={HOST}
        send={(text) => chat.waitRoomToHostSendChatMessage(text)}
        sendsByKey
      />
    </ChatFrame>
  );
}
