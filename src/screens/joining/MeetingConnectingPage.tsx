import { PhoneOff, Users } from 'lucide';
import type { Page } from '../../core/navigation';
import { EmptyView } from '../../ui/lists/EmptyView';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { Spinner } from '../../ui/small/Spinner';
import styles from './MeetingConnectingPage.module.css';

/** Shown while the user joins a meeting or moves between its groups. */
export default function MeetingConnectingPage({ page }: { page: Page<'/MeetingConnecting'> }) {
  if (page.args.to === 'meeting')
    return (
      <main class={styles.page}>
        <p class={styles.title} role="status">
          会议连接中，请等待...
        </p>
        <div class={styles.busy}>
          <Spinner />
        </div>
        <MyOnlyIconButton
          icon={PhoneOff}
          size={24}
          label="挂断"
          class={styles.hangUp}
          data-harm
          onClick={page.args.hangUp}
        />
      </main>
    );
  const toGroup = page.args.to === 'group';
  return (
    <main class={styles.page}>
      <div class={styles.card} role="status">
        <EmptyView icon={Users} text={toGroup ? '正在加入讨论组中...' : '正在返回主会场...'} />
        {toGroup && <p class={styles.group}>{page.args.groupName}</p>}
        <p class={styles.wait}>请稍等</p>
      </div>
    </main>
  );
}
