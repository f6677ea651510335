import { useSignal } from '@preact/signals';
import { Phone, PhoneOff } from 'lucide';
import { useEffect, useState } from 'preact/hooks';
import { onAbort } from '../../core/abortSignals';
import { EventBus } from '../../core/EventBus';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import type { meetingManager } from '../../meeting/MVMeetingManager';
import { playRings } from '../../platform/ring';
import { IgnoreEarlyTaps } from '../../ui/focus/IgnoreEarlyTaps';
import { isUnseen } from '../../ui/focus/reactionTime';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { answerCall } from './answerCall';
import { loadManager } from './enterMeeting';
import styles from './InvitedJoinMeetingPage.module.css';
import { noteUnansweredCall } from './unansweredCalls';

function ring(abortSignal: AbortSignal) {
  onAbort(abortSignal, playRings());
  userDefault.isInviteing.value = true;
  onAbort(abortSignal, () => {
    userDefault.isInviteing.value = false;
  });
}

const IN_MEETING = ['/InMeeting', '/WaitingRoom', '/MeetingConnecting'];

/** Warns a user who is in a meeting that they will leave it. */
function LeaveWarning() {
  const manager = useSignal<typeof meetingManager | undefined>(undefined);
  const isInMeeting = IN_MEETING.some(navigation.has);
  useEffect(() => {
    if (isInMeeting)
      loadManager().then(
        (loaded) => {
          manager.value = loaded.meetingManager;
        },
        () => {},
      );
  }, [isInMeeting, manager]);
  const meeting = manager.value?.current.value;
  if (!meeting) return null;
  const needsNewHost = meeting.selfMember.isHost && meeting.groups.everybody.value.length > 1;
  return (
    <div class={styles.warning}>
      <p>接听后将离开当前会议</p>
      {needsNewHost && <p>系统会自动指派一名主持人</p>}
    </div>
  );
}

/** The call of a member who invites the user to a meeting. */
export default function InvitedJoinMeetingPage({ page }: { page: Page<'/InvitedJoinMeeting'> }) {
  // The next call replaces this one. While the client joins, it does so only if joining fails.
  const [answer] = useState({ isRunning: false, isReplaced: false });
  useEffect(() => {
    EventBus.emit('new_invite');
    EventBus.on(
      'new_invite',
      () => {
        if (answer.isRunning) answer.isReplaced = true;
        else page.close();
      },
      page.signal,
    );
    ring(page.signal);
    onAbort(page.signal, () => answer.isRunning || noteUnansweredCall());
  }, [page, answer]);
  const accept = async () => {
    answer.isRunning = true;
    if ((await answerCall(page.args, page.signal)) || answer.isReplaced) page.close();
    answer.isRunning = false;
  };
  // Otherwise, a Back that was meant for the previous page would decline a call that has just appeared.
  page.onBack = isUnseen;
  return (
    <main class={styles.page}>
      <h1 class={styles.name}>{page.args.createuname}</h1>
      <p class={styles.text}>邀请您加入会议</p>
      <LeaveWarning />
      <div class={styles.buttons}>
        <MyOnlyIconButton
          icon={PhoneOff}
          size={32}
          label="拒绝"
          class={styles.decline}
          onClick={() => page.close()}
        />
        <MyOnlyIconButton
          icon={Phone}
          size={32}
          label="接听"
          class={styles.answer}
          data-autofocus
          data-harm
          onClick={accept}
        />
      </div>
      <IgnoreEarlyTaps />
    </main>
  );
}
