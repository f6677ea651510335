import { useEffect, useState } from 'preact/hooks';
import { clock } from '../../../core/clock';
import { atEnd, whenever } from '../../../core/lifetime';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { keepScreenOn } from '../../../platform/screenLight';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { selectGroup } from '../groups/gotoGroups';
import { mayTurn } from '../openPanel';
import { Reconnecting } from '../Reconnecting';
import { gotoEndMeet } from '../sheets/gotoEndMeet';
import { MeetingBottomToolBar } from './bars/MeetingBottomToolBar';
import { MeetingTopToolBar } from './bars/MeetingTopToolBar';
import { handOverCards } from './cards/cardHandOver';
import { MeetingOptionBar } from './cards/MeetingOptionBar';
import { CountDownWidget, GroupWidget } from './cards/RoomBadges';
import { InRoomController } from './InRoomController';
import styles from './InRoomPage.module.css';
import { MeetingView } from './MeetingView';
import { PageMarks } from './pictures/PageMarks';
import { ShareAnnotation } from './pictures/ShareAnnotation';
import { followMoments } from './roomMoments';

/** Counts to `last`, one in each task: what is drawn in parts lets the screen go on in between. */
function useParts(last: number): number {
  const [part, setPart] = useState(0);
  useEffect(() => (part < last ? clock.after(0, () => setPart(part + 1)) : undefined), [part, last]);
  return part;
}

function openRoom({ args, signal }: Page<'/InMeeting'>) {
  const room = new InRoomController(args.meeting, signal);
  keepScreenOn(signal);
  mayTurn(true);
  atEnd(signal, () => mayTurn(false));
  followMoments(room);
  handOverCards(room);
  atEnd(
    signal,
    whenever(args.meeting.groups.isNeedSelectGroup, () => void selectGroup(room)),
  );
  if (!userDefault.joinMeetSpeakerOpen.value) void args.meeting.own.switchSpeakerStatus(false);
  return room;
}

/** The running meeting. */
export default function InRoomPage({ page }: { page: Page<'/InMeeting'> }) {
  const [room] = useState(() => openRoom(page));
  const { meeting } = room;
  const { isShown } = meeting.roomClient.engine.remote;
  const part = useParts(4);
  useEffect(() => {
    if (part === 4) isShown.value = true;
  }, [part, isShown]);
  page.onBack = () => {
    room.press(() => gotoEndMeet(room))();
    return true;
  };
  return (
    <BaseScaffold isStill={room.annotationAllowed.value}>
      <main class={styles.room}>
        {part > 0 && <MeetingView room={room} />}
        {part > 1 && (
          <>
            <ShareAnnotation room={room} />
            <GroupWidget room={room} />
            <CountDownWidget room={room} />
            {room.toolBarsShown.value && (
              <>
                <MeetingTopToolBar room={room} />
                <MeetingBottomToolBar room={room} />
              </>
            )}
          </>
        )}
        {part > 2 && (
          <>
            <Reconnecting meeting={meeting} />
            <PageMarks room={room} />
            {!room.annotationAllowed.value && <MeetingOptionBar room={room} />}
          </>
        )}
      </main>
    </BaseScaffold>
  );
}
