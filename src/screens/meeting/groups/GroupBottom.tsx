import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clock } from '../../../core/clock';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { discussionTime } from './discussionTime';
import styles from './GroupBottom.module.css';
import type { MeetingGroupViewModel } from './MeetingGroupViewModel';

/** Drawn anew each second, and nothing else is. */
function Duration({ model }: Props) {
  const now = useSignal(clock.now());
  useEffect(() => {
    const life = new AbortController();
    const tick = () => {
      now.value = clock.now();
    };
    clock.every(1000, tick, life.signal);
    return () => life.abort();
  }, [now]);
  return <span class={styles.duration}>{discussionTime(model.startTime.value, now.value / 1000)}</span>;
}

interface Props {
  model: MeetingGroupViewModel;
}

/** What can be done about the discussion. */
export function GroupBottom({ model }: Props) {
  const isDiscussing = model.groupState.value !== 'unStart';
  if (!model.isHost.value)
    return model.groupState.value === 'groupIn' ? (
      <footer class={styles.bar}>
        <MyOnlyTextButton onClick={model.inviteHost}>邀请主持人加入</MyOnlyTextButton>
      </footer>
    ) : null;
  return (
    <footer class={styles.bar}>
      {isDiscussing ? (
        <Duration model={model} />
      ) : (
        <MyOnlyTextButton onClick={model.clickedCreateGroup}>新建分组</MyOnlyTextButton>
      )}
      <MyOnlyTextButton onClick={isDiscussing ? model.stopGroupMeet : model.startGroupMeet}>
        {isDiscussing ? '结束讨论' : '开始讨论'}
      </MyOnlyTextButton>
    </footer>
  );
}
