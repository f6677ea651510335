import { useSignal } from '@preact/signals';
import { ChevronRight, Clock, Pause } from 'lucide';
import { isLandscape } from '../../../../core/screen';
import { Movable } from '../../../../ui/moving/Movable';
import { Icon } from '../../../../ui/small/Icon';
import { gotoGroups } from '../../groups/gotoGroups';
import { gotoCountDown } from '../../sheets/gotoCountDown';
import type { InRoomController } from '../InRoomController';
import styles from './RoomBadges.module.css';

interface Props {
  room: InRoomController;
}

/** How long somebody may still speak, or has spoken for too long. */
export function CountDownWidget({ room }: Props) {
  const place = useSignal({ x: 1, y: isLandscape.peek() ? 0.5 : 0.75 });
  const { state, text } = room.countDown;
  if (!state.value) return null;
  return (
    <Movable place={place}>
      <button
        type="button"
        class={`${styles.countDown} ${state.value.isOver ? styles.red : ''}`}
        aria-label={`倒计时 ${text.value}`}
        onClick={room.press(() => gotoCountDown(room))}
      >
        <Icon icon={state.value.isPaused ? Pause : Clock} size={20} />
        {text.value}
      </button>
    </Movable>
  );
}

/** The way to the groups, for whoever may go there. */
export function GroupWidget({ room }: Props) {
  const place = useSignal({ x: 0, y: 0.6 });
  const { isMainMeeting, group } = room.meeting.groups;
  const isMain = isMainMeeting.value;
  const isDiscussing = room.isDiscussing.value;
  const exist = Boolean(group.value) && group.value?.state !== 0;
  const isShown = room.selfIsHost.value ? !isMain || exist : isDiscussing;
  if (!isShown) return null;
  return (
    <Movable place={place} toSides>
      <button
        type="button"
        class={`${styles.groups} ${isDiscussing || !isMain ? styles.red : ''}`}
        data-side={place.value.x < 0.5 ? 'left' : 'right'}
        onClick={room.press(() => gotoGroups(room))}
      >
        <span class={styles.upright}>{isDiscussing ? '分组讨论' : '会议分组'}</span>
        <Icon icon={ChevronRight} size={18} />
      </button>
    </Movable>
  );
}
