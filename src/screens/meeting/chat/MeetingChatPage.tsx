import { useState } from 'preact/hooks';
import type { Page } from '../../../core/navigation';
import { isPad } from '../../../core/screen';
import type { Meeting } from '../../../meeting/Meeting';
import { SegmentBar } from '../../../ui/small/SegmentBar';
import { inMeeting } from '../inMeeting';
import { ChatFrame } from './ChatFrame';
import { ChatClosed, ChatInputBar } from './ChatInputBar';
import styles from './MeetingChatPage.module.css';
import { MeetingChatViewModel } from './MeetingChatViewModel';
import { MessageList } from './MessageList';
import { NoticeBell } from './NoticeBell';

/** The chat of the meeting. The host can switch to the chat with the waiting room. */
function MeetingChatPage({ page, meeting }: { page: Page<'/MeetingChat'>; meeting: Meeting }) {
  const [model] = useState(() => new MeetingChatViewModel(meeting, page.args));
  const { hasInput, canChoose } = model.address.value;
  const index = Number(model.isWaitingRoom.value);
  return (
    <ChatFrame hiddenLine={model.haveSwitch.value} right={<NoticeBell />}>
      {model.haveSwitch.value && (
        <SegmentBar
          items={['聊天', '等待室']}
          selectedIndex={index}
          onSelect={(selected) => {
            model.switchIndex.value = selected;
          }}
        />
      )}
      <MessageList key={index} messages={model.messages.value} isOwn={meeting.chat.isOwn} />
      {hasInput ? (
        <ChatInputBar
          draft={meeting.chat.draft}
          receiver={model.receiver.value}
          send={model.sendMessage}
          onChoose={canChoose ? model.choose : undefined}
        />
      ) : (
        <ChatClosed />
      )}
      {isPad.value && model.isSelecting.value && <div class={styles.dimmed} />}
    </ChatFrame>
  );
}

export default inMeeting<'/MeetingChat'>(MeetingChatPage);
