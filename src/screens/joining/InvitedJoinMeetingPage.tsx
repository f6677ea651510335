import { Phone, PhoneOff } from 'lucide';
import { useEffect } from 'preact/hooks';
import { onAbort } from '../../core/abortSignals';
import { EventBus } from '../../core/EventBus';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { playRings } from '../../platform/ring';
import { isUnseen } from '../../ui/focus/sight';
import { Unseen } from '../../ui/focus/Unseen';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { answerCall } from './answerCall';
import styles from './InvitedJoinMeetingPage.module.css';

function ring(abortSignal: AbortSignal) {
  onAbort(abortSignal, playRings());
  userDefault.isInviteing.value = true;
  onAbort(abortSignal, () => {
    userDefault.isInviteing.value = false;
  });
}

/** Somebody calls from a meeting. */
export default function InvitedJoinMeetingPage({ page }: { page: Page<'/InvitedJoinMeeting'> }) {
  useEffect(() => {
    EventBus.emit('new_invite');
    EventBus.on('new_invite', () => page.close(), page.signal);
    ring(page.signal);
  }, [page]);
  // A step back that was meant for the page below would refuse a call that nobody has seen.
  page.onBack = isUnseen;
  return (
    <main class={styles.page}>
      <h1 class={styles.name}>{page.args.createuname}</h1>
      <p class={styles.text}>邀请您加入会议</p>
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
          onClick={async () => (await answerCall(page.args, page.signal)) && page.close()}
        />
      </div>
      <Unseen />
    </main>
  );
}
