import { useState } from 'preact/hooks';
import { navigation, type Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { MeetingBottomToolBar } from './bars/MeetingBottomToolBar';
import { MeetingTopToolBar } from './bars/MeetingTopToolBar';
import { handOverCards } from './cards/cardHandOver';
import { MeetingOptionBar } from './cards/MeetingOptionBar';
import { CountDownWidget, GroupWidget } from './cards/RoomBadges';
import { InRoomController } from './InRoomController';
import styles from './InRoomPage.module.css';
import { MeetingView } from './MeetingView';
import { PageMarks } from './pictures/PageMarks';
import { RoomPanels } from './RoomPanels';
import { followMoments } from './roomMoments';

function openRoom({ args, signal }: Page<'/InMeeting'>) {
  const room = new InRoomController(args.meeting, signal);
  const panels = new RoomPanels(room);
  followMoments(room);
  handOverCards(room, panels);
  /** One can leave also when the network has gone. */
  navigation.prepare('/EndMeeting');
  if (args.meeting.groups.isNeedSelectGroup.value) void panels.selectGroup();
  if (!userDefault.joinMeetSpeakerOpen.value) void args.meeting.own.switchSpeakerStatus(false);
  return { room, panels };
}

/** The running meeting. */
export default function InRoomPage({ page }: { page: Page<'/InMeeting'> }) {
  const [{ room, panels }] = useState(() => openRoom(page));
  const { meeting } = room;
  page.onBack = () => {
    room.press(() => panels.gotoEndMeet())();
    return true;
  };
  return (
    <BaseScaffold>
      <main class={styles.room}>
        <MeetingView room={room} />
        <CountDownWidget room={room} panels={panels} />
        <GroupWidget room={room} panels={panels} />
        {room.toolBarsShown.value && (
          <>
            <MeetingTopToolBar room={room} panels={panels} />
            <MeetingBottomToolBar room={room} panels={panels} />
          </>
        )}
        {meeting.roomClient.engine.connectionState.value === 'reconnecting' && (
          <p class={styles.reconnecting} role="status">
            重新连接中，请等待...
          </p>
        )}
        <PageMarks room={room} />
        <MeetingOptionBar room={room} panels={panels} />
      </main>
    </BaseScaffold>
  );
}
