import { X } from 'lucide';
import { useEffect, useRef, useState } from 'preact/hooks';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import type { Artboard } from './Artboard';
import { boardUrl, type VerticalRange } from './BoardPage';
import { bgColors } from './choices';
import { connectHostToolbar } from './hostToolbar';
import { PresenterBoard } from './PresenterBoard';
import { ShareToolWidget } from './ShareToolWidget';
import styles from './WebArtboardWidget.module.css';

interface Props {
  board: Artboard;
  /** The size of the page, which is centred. By default it fills the screen. */
  size?: { width: string; height: string };
}

/** A whiteboard with its toolbar. */
export function WebArtboardWidget({ board, size }: Props) {
  const { page, abortSignal } = board;
  const presenterBoard = board instanceof PresenterBoard ? board : undefined;
  const { memid } = board.meeting.selfMember;
  const [address] = useState(() => boardUrl({ memid, isOwner: presenterBoard !== undefined }).href);
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    connectHostToolbar(board);
    const returnFocus = () => frame.current?.blur();
    page.events.on('idle', returnFocus, abortSignal);
    page.events.on('ready', returnFocus, abortSignal);
  }, [board]);

  return (
    <div
      class={styles.board}
      style={{ background: presenterBoard && bgColors[presenterBoard.bgColor.value].colour }}
    >
      {board.showsToolbar.value && (
        <div
          class={styles.tools}
          data-faint={page.isWriting.value}
          data-hidden={!presenterBoard && page.state.value !== 'ready'}
        >
          <ShareToolWidget board={board} />
          <MyOnlyIconButton
            icon={X}
            label={presenterBoard ? '停止共享' : '离开共享'}
            class={styles.close}
            onClick={() => board.endShare()}
          />
        </div>
      )}
      <div class={styles.page} style={size}>
        <iframe
          key={page.frameKey.value}
          ref={frame}
          aria-busy={page.state.value !== 'ready'}
          src={address}
          title="白板"
          sandbox="allow-scripts allow-same-origin"
          tabIndex={-1}
          data-takes-keys
          onLoad={() => frame.current && page.load(frame.current)}
        />
        {page.writing.value && <TextFieldPosition {...page.writing.value} />}
      </div>
    </div>
  );
}

/** Keeps the text field in which the user writes visible above the on-screen keyboard. */
function TextFieldPosition({ top, bottom }: VerticalRange) {
  const place = useRef<HTMLElement>(null);
  useEffect(() => {
    const reveal = () => place.current?.scrollIntoView({ block: 'nearest' });
    reveal();
    window.addEventListener('resize', reveal);
    return () => window.removeEventListener('resize', reveal);
  }, [top, bottom]);
  return <i ref={place} class={styles.written} style={{ top: `${top}px`, height: `${bottom - top}px` }} />;
}
