import { useState } from 'preact/hooks';
import type { Page } from '../../../core/navigation';
import { returnToHostApp } from '../../../host/pushPadPage';
import { ChatFrame } from './ChatFrame';
import { ChatClosed, ChatInputBar } from './ChatInputBar';
import { LiveMeetChatViewModel } from './LiveMeetChatViewModel';
import { MessageList } from './MessageList';
import { NoticeBell } from './NoticeBell';

const EVERYBODY = { id: '', name: '所有人' };

/** The chat of a webinar that the host app runs. The host app opens and closes the page. */
export default function LiveMeetChatPage({ page }: { page: Page<'/LiveMeetChat'> }) {
  const [model] = useState(() => new LiveMeetChatViewModel(page.signal));
  useState(() => returnToHostApp(page));
  const { self, isOpen, messages, isOwn, draft, sendMessage } = model;
  return (
    <ChatFrame right={<NoticeBell />}>
      <MessageList messages={messages.value} isOwn={isOwn} isPublic />
      {isOpen.value ? (
        <ChatInputBar
          draft={draft}
          receiver={EVERYBODY}
          send={sendMessage}
          sendsByKey
          isDisabled={!self.value}
        />
      ) : (
        <ChatClosed />
      )}
    </ChatFrame>
  );
}
