import { useState } from 'preact/hooks';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { inMeeting } from '../inMeeting';
import { Reconnecting, StatusText } from '../Reconnecting';
import { boardCardsController } from '../room/cards/cardHandOver';
import { MeetingOptionBar } from '../room/cards/MeetingOptionBar';
import { PresenterBoard } from './PresenterBoard';
import styles from './ShareWhiteboardPage.module.css';
import { WebArtboardWidget } from './WebArtboardWidget';

/** The whiteboard that the user shares, on the whole screen. */
export default inMeeting<'/ShareWhiteboardPage'>(({ page, meeting }) => {
  const [board] = useState(() => new PresenterBoard(meeting, page));
  return (
    <BaseScaffold isStill>
      <main class={styles.page}>
        <WebArtboardWidget board={board} />
        {boardCardsController.value && (
          <div class={styles.cards} data-share>
            <MeetingOptionBar controller={boardCardsController.value} />
          </div>
        )}
        {board.isStarting.value && <StatusText isDelayed>加载中...</StatusText>}
        <Reconnecting meeting={meeting} />
      </main>
    </BaseScaffold>
  );
});
