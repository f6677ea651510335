import { useState } from 'preact/hooks';
import { countDownInSheet } from '../../../core/durations';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { methodChannelManager } from '../../../host/MethodChannelManager';
import { Sheet } from '../../../ui/pages/Sheet';
import { useOpenWhile } from '../inMeeting';
import { SheetButton } from '../sheets/SheetButton';
import { HostAppCountDown } from './HostAppCountDown';

type CountDownPage = Page<'/MeetingCountDown'>;

/** Returns the room's count-down, or that of the host app's meeting screen. */
function countDownOf({ args, signal }: CountDownPage) {
  if ('countDown' in args) return args.countDown;
  const countDown = new HostAppCountDown(args.fromHostApp, signal);
  methodChannelManager.handle({ initCountDownHandle: countDown.initCountDown }, signal);
  return countDown;
}

/** Pauses, continues or ends the running count-down. Closes when the count-down ends. */
export default function CountDownHandleContent({ page }: { page: CountDownPage }) {
  const [{ state }] = useState(() => countDownOf(page));
  useOpenWhile(page, state.value !== undefined);
  const { isOver, isPaused, seconds } = state.value ?? {};
  const length = `(${countDownInSheet(Number(userDefault.speakCountDownTime.value))})`;
  const title = isOver ? '倒计时 - 已超时' : isPaused ? '倒计时 - 已暂停' : '倒计时';
  return (
    <Sheet
      page={page}
      title={title}
      isRed={isOver}
      subTitle={isOver && !isPaused ? countDownInSheet(seconds ?? 0) + length : length}
    >
      <SheetButton onClick={() => page.close(isPaused ? 'continueCountDown' : 'pauseCountDown')}>
        {isPaused ? '继续' : '暂停'}
      </SheetButton>
      <SheetButton isRed onClick={() => page.close('finishCountDown')}>
        结束倒计时
      </SheetButton>
    </Sheet>
  );
}
