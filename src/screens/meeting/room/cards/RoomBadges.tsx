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

/** The distance of movable elements from the edges of the screen, in units of the design size. */
const MARGIN = 16;

/** Converts distances from the left and upper edge into a position. A negative `y` counts from the lower edge. */
function positionAt(size: { width: number; height: number }, x: number, y: number): Position {
  const space = {
    x: designSize.peek().width - 2 * MARGIN - size.width,
    y: designSize.peek().height - 2 * MARGIN - size.height,
  };
  const fromTop = y < 0 ? space.y + y + MARGIN : y - MARGIN;
  return { x: Math.min(1, Math.max(0, (x - MARGIN) / space.x)), y: fromTop / space.y };
}

/** A position that is reset when the screen is rotated. */
function useInitialPosition(choose: () => Position): Signal<Position> {
  const position = useSignal(choose());
  const wasLandscape = useRef(isLandscape.value);
  if (wasLandscape.current !== isLandscape.value) {
    wasLandscape.current = isLandscape.value;
    position.value = choose();
  }
  return position;
}

/** The speaker's remaining time, or the overtime in red. */
export function CountDownWidget({ controller }: Props) {
  const position = useInitialPosition(() => {
    const size = { width: 99, height: 40 };
    return isLandscape.peek() ? positionAt(size, 20, 100) : positionAt(size, Number.POSITIVE_INFINITY, -166);
  });
  const { state, text } = controller.countDown;
  if (!state.value) return null;
  return (
    <Draggable position={position}>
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

/** A button at the edge that opens the list of groups. */
export function GroupWidget({ controller }: Props) {
  const position = useInitialPosition(() => {
    // on a TV, it covers no member's name in a gallery with two or three rows
    const y = isTv.peek() ? 245 : isLandscape.peek() ? 148 : -290;
    return positionAt({ width: 44, height: 88 }, 0, y);
  });
  const { isMainMeeting, group } = controller.meeting.groups;
  const isMain = isMainMeeting.value;
  const { state } = group.value;
  const isDiscussing = state === GroupState.running;
  const isShown = controller.selfIsHost.value ? !isMain || state !== GroupState.none : isMain && isDiscussing;
  if (!isShown) return null;
  return (
    <Draggable position={position} toSides>
      <button
        type="button"
        class={`${styles.groups} ${isDiscussing || !isMain ? styles.red : ''}`}
        data-side={position.value.x < 0.5 ? 'left' : 'right'}
        onClick={controller.press(() => gotoGroups(controller))}
      >
        <span class={styles.upright}>{isDiscussing ? '分组讨论' : '会议分组'}</span>
        <Icon icon={ChevronRight} size={18} />
      </button>
    </Draggable>
  );
}
