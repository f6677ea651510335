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
  /** Makes the text of the card a button. */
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

const SecondaryButton = (props: { onClick: () => void; children: string }) => (
  <MyTextButton {...props} class={`${styles.button} ${styles.later}`} />
);
const PrimaryButton = (props: { onClick: () => void; children: string }) => (
  <MyTextButton {...props} class={styles.button} />
);

interface Props {
  controller: InRoomController;
}

/** The cards of the room: events of the meeting at the top, messages and raised hands at the bottom. */
export function MeetingOptionBar({ controller }: Props) {
  const { isRunning } = controller.countDown;
  const hasHand = useComputed(() => controller.cards.hands.value !== undefined);
  return (
    <div class={isRunning.value ? styles.besideCountDown : undefined} data-hand={hasHand}>
      <div class={styles.above} data-passing>
        <WaitCard controller={controller} />
        <GroupCards controller={controller} />
        <BroadcastCard controller={controller} />
      </div>
      <div class={styles.below} data-passing>
        <HandCard controller={controller} />
        <ChatCard controller={controller} />
      </div>
    </div>
  );
}

function WaitCard({ controller }: Props) {
  const waiting = controller.cards.waiting.value;
  if (!waiting) return null;
  return (
    <Card title={waiting.name} text={waiting.text} open={controller.press(() => gotoWaitingRoom(controller))}>
      <MyTextButton
        class={`${styles.button} ${styles.admit}`}
        onClick={() => agreeAllWaitingRoom(controller)}
      >
        准入
      </MyTextButton>
      <Icon icon={ChevronRight} size={18} />
    </Card>
  );
}

function GroupCards({ controller }: Props) {
  const { cards } = controller;
  const invite = cards.groupInvite.value;
  return (
    <>
      {cards.moveToMain.secondsLeft.value !== undefined && (
        <Card
          title="主持人已结束了分组讨论"
          text={`您将在${cards.moveToMain.secondsLeft.value}秒后自动返回主会场`}
        >
          <PrimaryButton onClick={() => cards.gotoMainMeeting()}>返回</PrimaryButton>
        </Card>
      )}
      {cards.groupStart.value && (
        <Card title="分组讨论已开始" text="请尽快加入">
          <SecondaryButton onClick={() => cards.postponeGroup()}>稍后</SecondaryButton>
          <PrimaryButton onClick={() => cards.gotoGroup()}>加入</PrimaryButton>
        </Card>
      )}
      {invite && (
        <Card title="成员邀请您加入讨论组" text={invite}>
          <SecondaryButton onClick={() => controller.meeting.groups.clearHostInvitations()}>
            忽略
          </SecondaryButton>
          <PrimaryButton onClick={() => hostJoinGroup(controller)}>加入</PrimaryButton>
        </Card>
      )}
      {cards.groupMove.value && (
        <Card
          title="主持人已将您移至其他讨论组"
          text={`您将在${cards.moveToGroup.secondsLeft.value}秒后自动加入其他讨论组`}
        >
          <PrimaryButton onClick={() => cards.gotoGroup()}>加入</PrimaryButton>
        </Card>
      )}
    </>
  );
}

function BroadcastCard({ controller: { cards } }: Props) {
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

function HandCard({ controller }: Props) {
  const count = controller.cards.hands.value;
  if (count === undefined) return null;
  const open = controller.press(() => gotoHand(controller));
  if (!controller.cards.isLeading.value)
    return <MyOnlyIconButton icon={Hand} size={32} label="已举手" class={styles.ownHand} onClick={open} />;
  return (
    <button type="button" class={styles.hands} onClick={open}>
      举手
      <Icon icon={Hand} size={18} class={styles.yellow} />
      {count}人
      <Icon icon={ChevronRight} size={14} />
    </button>
  );
}

function ChatCard({ controller }: Props) {
  const chat = controller.cards.chat.value;
  if (!chat) return null;
  return (
    <button
      type="button"
      class={`${styles.card} ${styles.chat}`}
      onClick={controller.press(() => gotoCardChat(controller))}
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
