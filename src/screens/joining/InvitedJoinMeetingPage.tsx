import { Phone, PhoneOff } from 'lucide';
import { useEffect } from 'preact/hooks';
import type { HttpErrorModel } from '../../api/failures';
import { ResultCode } from '../../api/resultCodes';
import { EventBus } from '../../core/EventBus';
import { atEnd } from '../../core/lifetime';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { playRings } from '../../platform/ring';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { joinInHost } from '../hostCalls/joinInHost';
import { showFailure } from './enterMeeting';
import styles from './InvitedJoinMeetingPage.module.css';
import { joinByNumber, sayThatHostIsAway } from './ways';

/** A host application may run the meeting in a screen of its own; all others are in ours. */
async function answer(page: Page<'/InvitedJoinMeeting'>) {
  const { confid = '', username } = page.args;
  const giveUp = async (error: HttpErrorModel) => {
    showFailure(error);
    page.close();
    return undefined;
  };
  const later = async (error: HttpErrorModel) => {
    if (await sayThatHostIsAway(error, page.signal)) page.close();
    return undefined;
  };
  const who = { confid, username: username || (userDefault.userName.value ?? '') };
  const inHost = application.answers('joinmeeting')
    ? await joinInHost(confid, username, page.signal)
    : undefined;
  const ours = { [ResultCode.noSuchMeeting]: giveUp, [ResultCode.hostIsAway]: later };
  const isIn = typeof inHost === 'boolean' ? inHost : await joinByNumber(who, page.signal, ours);
  if (isIn) page.close();
}

function ring(life: AbortSignal) {
  atEnd(life, playRings());
  userDefault.isInviteing.value = true;
  atEnd(life, () => {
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
          onClick={() => answer(page)}
        />
      </div>
    </main>
  );
}
