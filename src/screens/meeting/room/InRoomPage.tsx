import { useEffect, useState } from 'preact/hooks';
import { clock } from '../../../core/clock';
import { atEnd, whenever } from '../../../core/lifetime';
import { navigation, type Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { selectGroup } from '../groups/gotoGroups';
import { gotoEndMeet } from '../sheets/gotoEndMeet';
import { MeetingBottomToolBar } from './bars/MeetingBottomToolBar';
import { MeetingTopToolBar } from './bars/MeetingTopToolBar';
import { handOverCards } from './cards/cardHandOver';
import { MeetingOptionBar } from './cards/MeetingOptionBar';
import { CountDownWidget, GroupWidget } from './cards/RoomBadges';
import { InRoomController } from './InRoomController';
import styles from './InRoomPage.module.css';
import { MeetingView } from './MeetingView';
import { mayTurn } from './openPanel';
import { PageMarks } from './pictures/PageMarks';
import { ShareAnnotation } from './pictures/ShareAnnotation';
import { Reconnecting } from './Reconnecting';
import { followMoments } from './roomMoments';

/** One can leave, and see who is here, also when the network has gone. The room itself comes first. */
const NEEDED = ['/EndMeeting', '/MeetingMember', '/MeetingMemberHandle'] as const;
const SETTLED_AFTER = 1000;
const BREATH = 100;

function openRoom({ args, signal }: Page<'/InMeeting'>) {
  const room = new InRoomController(args.meeting, signal);
  mayTurn(true);
  atEnd(signal, () => mayTurn(false));
  followMoments(room);
  handOverCards(room);
  NEEDED.forEach((name, at) => {
    clock.after(SETTLED_AFTER + at * BREATH, () => navigation.prepare(name), signal);
  });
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
  /** The people come first, and all that lies over them in a task of its own. */
  const { isShown } = meeting.roomClient.engine.remote;
  useEffect(
    () =>
      clock.after(0, () => {
        isShown.value = true;
      }),
    [isShown],
  );
  page.onBack = () => {
    room.press(() => gotoEndMeet(room))();
    return true;
  };
  return (
    <BaseScaffold>
      <main class={styles.room}>
        <MeetingView room={room} />
        {isShown.value && (
          <>
            <ShareAnnotation room={room} />
            <CountDownWidget room={room} />
            <GroupWidget room={room} />
            {room.toolBarsShown.value && (
              <>
                <MeetingTopToolBar room={room} />
                <MeetingBottomToolBar room={room} />
              </>
            )}
            <Reconnecting meeting={meeting} />
            <PageMarks room={room} />
            {!room.annotationAllowed.value && <MeetingOptionBar room={room} />}
          </>
        )}
      </main>
    </BaseScaffold>
  );
}
