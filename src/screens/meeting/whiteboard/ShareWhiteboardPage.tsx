import { useState } from 'preact/hooks';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { inMeeting } from '../inMeeting';
import { Reconnecting, Word } from '../Reconnecting';
import { withoutHostApp } from '../room/cards/cardHandOver';
import { MeetingOptionBar } from '../room/cards/MeetingOptionBar';
import { PresenterBoard } from './PresenterBoard';
import styles from './ShareWhiteboardPage.module.css';
import { WebArtboardWidget } from './WebArtboardWidget';

/** The board that the person shares, all over the screen. */
export default inMeeting<'/ShareWhiteboardPage'>(({ page, meeting }) => {
  const [board] = useState(() => new PresenterBoard(meeting, page));
  return (
    <BaseScaffold isStill>
      <main class={styles.page}>
        <WebArtboardWidget board={board} />
        {withoutHostApp.value && (
          <div class={styles.cards}>
            <MeetingOptionBar controller={withoutHostApp.value} />
          </div>
        )}
        {board.isStarting.value && <Word isLate>加载中...</Word>}
        <Reconnecting meeting={meeting} />
      </main>
    </BaseScaffold>
  );
});
