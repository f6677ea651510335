import { useComputed } from '@preact/signals';
import { ChevronRight, Hand, X } from 'lucide';
import type { ComponentChildren } from 'preact';
import { LongText } from '../../../../ui/moving/LongText';
import { MyOnlyIconButton, MyTextButton } from '../../../../ui/small/buttons';
import { Icon } from '../../../../ui/small/Icon';
import { gotoCardChat } from '../../chat/gotoChat';
import { hostJoinGroup } from '../../groups/gotoGroups';
import { agreeAllWaitingRoom, gotoHand, gotoWaitingRoom } from '../../members/gotoMembers';
import type { InRoomController } from '../InRoomController';
import styles from './MeetingOptionBar.module.css';

interface CardProps {
  title: string;
  text: string;
  /** What the card opens besides its buttons. */
  open?: () => void;
  children?: ComponentChildren;
}

function Card({ title, text, open, children }: CardProps) {
  const lines = (
    <>
      <b class={styles.title}>{title}</b>
      <span class={styles.text}>{text}</span>
    </>
  );
  return (
    <section class={styles.card}>
      {open ? (
        <button type="button" class={styles.lines} onClick={open}>
          {lines}
        </button>
      ) : (
        <div class={styles.lines}>{lines}</div>
      )}
      {children}
    </section>
  );
}

const Later = (props: { onClick: () => void; children: string }) => (
  <MyTextButton {...props} class={`${styles.button} ${styles.later}`} />
);
const Now = (props: { onClick: () => void; children: string }) => (
  <MyTextButton {...props} class={styles.button} />
);

interface Props {
  room: InRoomController;
}

/** The cards, each drawn by itself: from above what concerns the meeting, from below what people say. */
export function MeetingOptionBar({ room }: Props) {
  const isCounting = useComputed(() => room.countDown.state.value !== undefined);
  return (
    <div class={isCounting.value ? styles.besideCountDown : undefined}>
      <div class={styles.above} data-passing>
        <WaitCard room={room} />
        <GroupCards room={room} />
        <BroadcastCard room={room} />
      </div>
      <div class={styles.below} data-passing>
        <HandCard room={room} />
        <ChatCard room={room} />
      </div>
    </div>
  );
}

function WaitCard({ room }: Props) {
  const waiting = room.cards.waiting.value;
  if (!waiting) return null;
  return (
    <Card title={waiting.name} text={waiting.text} open={room.press(() => gotoWaitingRoom(room))}>
      <MyTextButton class={`${styles.button} ${styles.admit}`} onClick={() => agreeAllWaitingRoom(room)}>
        准入
      </MyTextButton>
      <Icon icon={ChevronRight} size={18} />
    </Card>
  );
}

function GroupCards({ room }: Props) {
  const { cards } = room;
  const invite = cards.groupInvite.value;
  return (
    <>
      {cards.toMain.left.value !== undefined && (
        <Card title="主持人已结束了分组讨论" text={`您将在${cards.toMain.left.value}秒后自动返回主会场`}>
          <Now onClick={() => cards.gotoMainMeeting()}>返回</Now>
        </Card>
      )}
      {cards.groupStart.value && (
        <Card title="分组讨论已开始" text="请尽快加入">
          <Later onClick={() => cards.postponeGroup()}>稍后</Later>
          <Now onClick={() => cards.gotoGroup()}>加入</Now>
        </Card>
      )}
      {invite && (
        <Card title="成员邀请您加入讨论组" text={invite}>
          <Later onClick={() => room.meeting.groups.ignoreCalls()}>忽略</Later>
          <Now onClick={() => hostJoinGroup(room)}>加入</Now>
        </Card>
      )}
      {cards.groupMove.value && (
        <Card
          title="主持人已将您移至其他讨论组"
          text={`您将在${cards.toGroup.left.value}秒后自动加入其他讨论组`}
        >
          <Now onClick={() => cards.gotoGroup()}>加入</Now>
        </Card>
      )}
    </>
  );
}

function BroadcastCard({ room: { cards } }: Props) {
  const text = cards.broadcast.value;
  if (text === undefined) return null;
  return (
    <section class={`${styles.card} ${styles.broadcast}`}>
      <div class={styles.lines}>
        <b class={styles.title}>主持人发送了一条广播</b>
        <LongText class={styles.long}>{text}</LongText>
      </div>
      <MyOnlyIconButton icon={X} label="关闭" class={styles.close} onClick={() => cards.hideBroadcast()} />
    </section>
  );
}

function HandCard({ room }: Props) {
  const count = room.cards.hands.value;
  if (count === undefined) return null;
  const open = room.press(() => gotoHand(room));
  if (!room.cards.isLeading.value)
    return <MyOnlyIconButton icon={Hand} size={41} label="已举手" class={styles.ownHand} onClick={open} />;
  return (
    <button type="button" class={styles.hands} onClick={open}>
      举手
      <Icon icon={Hand} size={18} class={styles.yellow} />
      {count}人
      <Icon icon={ChevronRight} size={14} />
    </button>
  );
}

function ChatCard({ room }: Props) {
  const chat = room.cards.chat.value;
  if (!chat) return null;
  return (
    <button
      type="button"
      class={`${styles.card} ${styles.chat}`}
      onClick={room.press(() => gotoCardChat(room))}
    >
      <span class={styles.lines}>
        <span class={styles.people}>
          <b>{chat.sender}</b> 发送给 <b>{chat.receiver}</b>
        </span>
        <span class={styles.message}>{chat.text}</span>
      </span>
    </button>
  );
}
