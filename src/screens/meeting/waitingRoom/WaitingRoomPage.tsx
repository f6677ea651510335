import { MessageCircleMore, PhoneOff } from 'lucide';
import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../../core/navigation';
import { IgnoreEarlyTaps } from '../../../ui/focus/IgnoreEarlyTaps';
import { isUnseen } from '../../../ui/focus/reactionTime';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import styles from './WaitingRoomPage.module.css';
import { WaitingRoomViewModel } from './WaitingRoomViewModel';

/** Shown until the host admits the user. */
export default function WaitingRoomPage({ page }: { page: Page<'/WaitingRoom'> }) {
  const { meeting } = page.args;
  const [model] = useState(() => new WaitingRoomViewModel(meeting, page.signal));
  const leave = () => meeting.leaveMeeting();
  // Shortly after the page has appeared, Back may have been meant for the previous page, so the user doesn't leave.
  page.onBack = () => {
    if (!isUnseen()) leave();
    return true;
  };
  const gotoChat = async () => {
    model.isUnread.value = false;
    await navigation.open('/WaitRoomChat', { meeting });
    model.isUnread.value = false;
  };
  const message = model.bubble.value;
  return (
    <BaseScaffold>
      <main class={styles.page}>
        <h1 class={styles.title}>{meeting.meetingInfo.value.theme || '等待室'}</h1>
        <p class={styles.wait}>
          请稍等...
          <br />
          主持人正在处理您的入会请求
        </p>
        {message && (
          <button type="button" class={styles.bubble} onClick={gotoChat}>
            <span class={styles.line}>
              <b>主持人</b> 发送给 <b>{message.receiver ? message.receiver_name : '所有人'}</b>
            </span>
            <span class={styles.text}>{message.content?.msg}</span>
          </button>
        )}
        <div class={styles.buttons}>
          <span class={model.isUnread.value ? styles.unread : undefined}>
            <MyOnlyIconButton icon={MessageCircleMore} size={24} label="聊天" onClick={gotoChat} />
          </span>
          <MyOnlyIconButton
            icon={PhoneOff}
            size={24}
            label="离开"
            class={styles.leave}
            data-harm
            onClick={leave}
          />
        </div>
        <IgnoreEarlyTaps />
      </main>
    </BaseScaffold>
  );
}
