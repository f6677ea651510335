import { type Signal, useSignal } from '@preact/signals';
import { ChevronRight, Clock, Pause } from 'lucide';
import { useRef } from 'preact/hooks';
import { GroupState } from '../../../../api/records/meeting';
import { designSize, isLandscape, isTv } from '../../../../core/screen';
import { Draggable, type Position } from '../../../../ui/moving/Draggable';
import { Icon } from '../../../../ui/small/Icon';
import { gotoCountDown } from '../../countDown/gotoCountDown';
import { gotoGroups } from '../../groups/gotoGroups';
import type { InRoomController } from '../InRoomController';
import styles from './RoomBadges.module.css';

interface Props {
  controller: InRoomController;
}

/** What movable things keep free at every edge, in units of the design. */
const MARGIN = 16;

/** Where something of this size is first; from the upper left corner, or the lower one if `top` is negative. */
function firstPlace(size: { width: number; height: number }, left: number, top: number): Position {
  const room = {
    x: designSize.peek().width - 2 * MARGIN - size.width,
    y: designSize.peek().height - 2 * MARGIN - size.height,
  };
  const y = top < 0 ? room.y + top + MARGIN : top - MARGIN;
  return { x: Math.min(1, Math.max(0, (left - MARGIN) / room.x)), y: y / room.y };
}

/** A place that is chosen anew when the device is turned. */
function usePlace(choose: () => Position): Signal<Position> {
  const place = useSignal(choose());
  const turned = useRef(isLandscape.value);
  if (turned.current !== isLandscape.value) {
    turned.current = isLandscape.value;
    place.value = choose();
  }
  return place;
}

/** How long somebody may still speak, or has spoken for too long. */
export function CountDownWidget({ controller }: Props) {
  const place = usePlace(() => {
    const size = { width: 99, height: 40 };
    return isLandscape.peek() ? firstPlace(size, 20, 100) : firstPlace(size, Number.POSITIVE_INFINITY, -166);
  });
  const { state, text } = controller.countDown;
  if (!state.value) return null;
  return (
    <Draggable position={place}>
      <button
        type="button"
        class={`${styles.countDown} ${state.value.isOver ? styles.red : ''}`}
        aria-label={`倒计时 ${text.value}`}
        onClick={controller.press(() => gotoCountDown(controller))}
      >
        <Icon icon={state.value.isPaused ? Pause : Clock} size={20} />
        {text.value}
      </button>
    </Draggable>
  );
}

/** The way to the groups, for whoever may go there. */
export function GroupWidget({ controller }: Props) {
  const place = usePlace(() => {
    // It is between the names of the people, on a TV in two rows of tiles as in three.
    const top = isTv.peek() ? 245 : isLandscape.peek() ? 148 : -290;
    return firstPlace({ width: 44, height: 88 }, 0, top);
  });
  const { isMainMeeting, group } = controller.meeting.groups;
  const isMain = isMainMeeting.value;
  const { state } = group.value;
  const isDiscussing = state === GroupState.running;
  const isShown = controller.selfIsHost.value ? !isMain || state !== GroupState.none : isMain && isDiscussing;
  if (!isShown) return null;
  return (
    <Draggable position={place} toSides>
      <button
        type="button"
        class={`${styles.groups} ${isDiscussing || !isMain ? styles.red : ''}`}
        data-side={place.value.x < 0.5 ? 'left' : 'right'}
        onClick={controller.press(() => gotoGroups(controller))}
      >
        <span class={styles.upright}>{isDiscussing ? '分组讨论' : '会议分组'}</span>
        <Icon icon={ChevronRight} size={18} />
      </button>
    </Draggable>
  );
}
