import { useSignal } from '@preact/signals';
import { Phone, PhoneOff } from 'lucide';
import { useEffect, useLayoutEffect } from 'preact/hooks';
import { onAbort } from '../../core/abortSignals';
import { isInMeeting } from '../../core/isInMeeting';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import type { Meeting } from '../../meeting/Meeting';
import type { meetingManager } from '../../meeting/MVMeetingManager';
import { playRings } from '../../platform/ring';
import { IgnoreEarlyTaps } from '../../ui/focus/IgnoreEarlyTaps';
import { isUnseen } from '../../ui/focus/reactionTime';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { loadManager } from './enterMeeting';
import styles from './InvitedJoinMeetingPage.module.css';
import { acceptCall } from './incomingCalls';

function ring(abortSignal: AbortSignal) {
  onAbort(abortSignal, playRings());
  userDefault.isInviteing.value = true;
  onAbort(abortSignal, () => {
    userDefault.isInviteing.value = false;
  });
}

/** Returns the running meeting. */
function useMeeting(): Meeting | undefined {
  const manager = useSignal<typeof meetingManager | undefined>(undefined);
  // a layout effect, so that the module is there before the browser paints the page
  useLayoutEffect(() => {
    if (isInMeeting.value)
      loadManager().then(
        (loaded) => {
          manager.value = loaded.meetingManager;
        },
        () => {},
      );
  }, [isInMeeting.value, manager]);
  return manager.value?.current.value;
}

/** Warns a user who is in a meeting that they will leave it. */
function LeaveWarning({ meeting }: { meeting: Meeting }) {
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
  const meeting = useMeeting();
  const isVisibleToOthers = meeting?.share.showsApplication.value;
  useEffect(() => ring(page.signal), [page]);
  // Otherwise, a Back that was meant for the previous page would decline a call that has just appeared.
  page.onBack = isUnseen;
  return (
    <main class={styles.page}>
      <h1 class={styles.name}>{isVisibleToOthers ? '会议来电' : page.args.createuname}</h1>
      <p class={styles.text}>{isVisibleToOthers ? '您正在共享屏幕，来电人已隐藏' : '邀请您加入会议'}</p>
      {meeting && <LeaveWarning meeting={meeting} />}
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
          data-autofocus={!isInMeeting.value || undefined}
          data-harm
          onClick={() => acceptCall(page.args, page.signal)}
        />
      </div>
      <IgnoreEarlyTaps />
    </main>
  );
}
