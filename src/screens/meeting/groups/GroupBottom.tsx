import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clock } from '../../../core/clock';
import { discussionTime } from '../../../core/durations';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { InviteHost } from './InviteHost';
import type { MeetingGroupViewModel } from './MeetingGroupViewModel';

/** A component of its own, so that only the duration is rendered every second. */
function Duration({ model }: Props) {
  const now = useSignal(clock.now());
  useEffect(() => {
    const tick = () => {
      now.value = clock.now();
    };
    return clock.every(1000, tick);
  }, [now]);
  const since = model.startTime.value;
  const length = since ? discussionTime(now.value / 1000 - since) : '--分钟--秒';
  return <span>{`已进行 ${length}`}</span>;
}

interface Props {
  model: MeetingGroupViewModel;
}

/** The bottom bars for the values of `MeetingGroupViewModel.bar`. */
export const BARS = {
  before: ({ model }: Props) => (
    <>
      <MyOnlyTextButton onClick={model.clickedCreateGroup}>新建分组</MyOnlyTextButton>
      <MyOnlyTextButton data-harm onClick={model.startGroupMeet}>
        开始讨论
      </MyOnlyTextButton>
    </>
  ),
  running: ({ model }: Props) => (
    <>
      <Duration model={model} />
      <MyOnlyTextButton data-harm onClick={model.stopGroupMeet}>
        结束讨论
      </MyOnlyTextButton>
    </>
  ),
  inside: InviteHost,
};
