import { X } from 'lucide';
import { useEffect, useRef, useState } from 'preact/hooks';
import { showNotice } from '../../../ui/above/notice';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import type { Artboard } from './Artboard';
import { boardAddress, boardIn } from './BoardPage';
import { bgColors } from './choices';
import { handToHost } from './hostToolbar';
import { PresenterBoard } from './PresenterBoard';
import { ShareToolWidget } from './ShareToolWidget';
import styles from './WebArtboardWidget.module.css';

interface Props {
  board: Artboard;
  /** Of the page, which lies in the middle; else it is everywhere. */
  size?: { width: string; height: string };
}

/** A board with its toolbar. */
export function WebArtboardWidget({ board, size }: Props) {
  const own = board instanceof PresenterBoard ? board : undefined;
  const { memid } = board.meeting.selfMember;
  const [address] = useState(() => boardAddress({ memid, isOwner: own !== undefined }).href);
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => handToHost(board), [board]);

  const load = async () => {
    const element = frame.current as HTMLIFrameElement;
    const page = await boardIn(element);
    if (board.life.aborted) return;
    if (!page) {
      void showNotice('白板加载失败', 'fail');
      return board.fail();
    }
    /** Who draws wants no keys there, unless a text is written. */
    page.events.on('change', (where) => where === 'here' && element.blur(), board.life);
    board.load(page);
  };

  return (
    <div class={styles.board} style={{ background: own && bgColors[own.bgColor.value].colour }}>
      {board.showsToolbar.value && (
        <div class={styles.tools}>
          <ShareToolWidget board={board} />
          <MyOnlyIconButton
            icon={X}
            label={own ? '停止共享' : '离开共享'}
            class={styles.close}
            onClick={() => board.endShare()}
          />
        </div>
      )}
      <iframe
        ref={frame}
        class={styles.page}
        style={size}
        src={address}
        title="白板"
        tabIndex={-1}
        data-takes-keys
        aria-busy={!board.isLoaded.value}
        onLoad={load}
      />
    </div>
  );
}
