import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clock } from '../../../core/clock';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { discussionTime } from './discussionTime';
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
  return <span>{discussionTime(model.startTime.value, now.value / 1000)}</span>;
}

interface Props {
  model: MeetingGroupViewModel;
}

/** What can be done about the discussion. */
export function GroupBottom({ model }: Props) {
  const isDiscussing = model.groupState.value !== 'unStart';
  if (!model.isHost.value)
    return <MyOnlyTextButton onClick={model.inviteHost}>邀请主持人加入</MyOnlyTextButton>;
  return isDiscussing ? (
    <>
      <Duration model={model} />
      <MyOnlyTextButton onClick={model.stopGroupMeet}>结束讨论</MyOnlyTextButton>
    </>
  ) : (
    <>
      <MyOnlyTextButton onClick={model.clickedCreateGroup}>新建分组</MyOnlyTextButton>
      <MyOnlyTextButton onClick={model.startGroupMeet}>开始讨论</MyOnlyTextButton>
    </>
  );
}
