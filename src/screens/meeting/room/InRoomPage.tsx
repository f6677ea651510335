import { computed } from '@preact/signals';
import { useEffect, useState } from 'preact/hooks';
import { onAbort, whileTrue } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { navigation, type Page } from '../../../core/navigation';
import { isPad } from '../../../core/screen';
import { keepScreenOn } from '../../../platform/screenLight';
import { IgnoreEarlyTaps } from '../../../ui/focus/IgnoreEarlyTaps';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { selectGroup } from '../groups/gotoGroups';
import { setLandscapeAllowed } from '../openPanel';
import { Reconnecting } from '../Reconnecting';
import { gotoEndMeet } from '../sheets/gotoEndMeet';
import { MeetingBottomToolBar } from './bars/MeetingBottomToolBar';
import { MeetingTopToolBar } from './bars/MeetingTopToolBar';
import { showCardsInHostApp } from './cards/cardHandOver';
import { MeetingOptionBar } from './cards/MeetingOptionBar';
import { CountDownWidget, GroupWidget } from './cards/RoomBadges';
import { InRoomController } from './InRoomController';
import styles from './InRoomPage.module.css';
import { MeetingView } from './MeetingView';
import { PageMarks } from './pictures/PageMarks';
import { ShareAnnotation } from './pictures/ShareAnnotation';
import { handleRoomEvents } from './roomEvents';

/** Counts to `last`, one step in each task. Rendering the room in parts keeps the screen responsive. */
function useParts(last: number): number {
  const [part, setPart] = useState(0);
  useEffect(() => (part < last ? clock.after(0, () => setPart(part + 1)) : undefined), [part, last]);
  return part;
}

function openRoom({ args, signal }: Page<'/InMeeting'>) {
  const controller = new InRoomController(args.meeting, signal);
  keepScreenOn(signal);
  setLandscapeAllowed(true);
  onAbort(signal, () => setLandscapeAllowed(false));
  handleRoomEvents(controller);
  showCardsInHostApp(controller);
  onAbort(
    signal,
    whileTrue(args.meeting.groups.isNeedSelectGroup, () => void selectGroup(controller)),
  );
  return controller;
}

/** Whether a panel covers the right half of the room, as on pads and TVs. */
const isBesidePanel = computed(() => {
  const pages = navigation.pages.value;
  const pagesFromRoom = pages.slice(pages.findIndex(({ name }) => name === '/InMeeting'));
  return isPad.value && pagesFromRoom.some(({ options }) => options.transition === 'panel');
});

export default function InRoomPage({ page }: { page: Page<'/InMeeting'> }) {
  const [controller] = useState(() => openRoom(page));
  const { meeting } = controller;
  const { isRoomVisible } = meeting.roomClient.engine.remote;
  const part = useParts(4);
  useEffect(() => {
    if (part === 4) isRoomVisible.value = true;
  }, [part, isRoomVisible]);
  page.onBack = () => {
    controller.press(() => gotoEndMeet(controller))();
    return true;
  };
  return (
    <BaseScaffold isStill={controller.annotationAllowed.value}>
      <main
        class={styles.room}
        data-half={isBesidePanel.value ? '' : undefined}
        data-share={controller.sharePeer.value ? '' : undefined}
      >
        {part > 0 && <MeetingView controller={controller} />}
        {part > 1 && (
          <>
            <ShareAnnotation controller={controller} />
            <GroupWidget controller={controller} />
            <CountDownWidget controller={controller} />
            {controller.toolBarsShown.value && (
              <>
                <MeetingTopToolBar controller={controller} />
                <MeetingBottomToolBar controller={controller} />
              </>
            )}
            {/* the user may have tapped a button of the waiting room or of the previous group */}
            <IgnoreEarlyTaps />
          </>
        )}
        {part > 2 && (
          <>
            <Reconnecting meeting={meeting} />
            <PageMarks controller={controller} />
            {!controller.annotationAllowed.value && <MeetingOptionBar controller={controller} />}
          </>
        )}
      </main>
    </BaseScaffold>
  );
}
