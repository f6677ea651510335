import { ChevronLeft, Mic, MicOff, Video, VideoOff } from 'lucide';
import type { ComponentChildren } from 'preact';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { BaseScaffold } from '../../../ui/pages/BaseScaffold';
import { ImageButton, MyOnlyIconButton, MyTextButton } from '../../../ui/small/buttons';
import { Icon, type IconNode } from '../../../ui/small/Icon';
import { usePreloadedMeeting } from '../../joining/usePreloadedMeeting';
import { VideoSurface } from '../../meeting/room/pictures/VideoSurface';
import type { CameraPreview } from './CameraPreview';
import styles from './Preview.module.css';

interface OptionProps {
  label: string;
  isOn: boolean;
  icons: [on: IconNode, off: IconNode];
  onClick: () => void;
}

export const Option = ({ label, isOn, icons: [on, off], onClick }: OptionProps) => (
  <ImageButton
    class={`${styles.option} ${isOn ? '' : styles.off}`}
    image={<Icon icon={isOn ? on : off} size={28} />}
    text={label}
    aria-pressed={isOn}
    onClick={onClick}
  />
);

interface Props {
  page: Pick<Page, 'close'>;
  preview: CameraPreview;
  /** Buttons of the top bar, in addition to 返回. */
  bar?: ComponentChildren;
  /** The title, or the field for it. */
  theme: ComponentChildren;
  /** Buttons in addition to 麦克风 and 摄像头. */
  options?: ComponentChildren;
  start?: { title: string; run: () => void };
}

/** The page before a meeting, with the user's camera and the options for joining. */
export function Preview({ page, preview, bar, theme, options, start }: Props) {
  const { joinMeetMute, joinMeetVideoOpen } = userDefault;
  const track = preview.track.value;
  usePreloadedMeeting();
  return (
    <BaseScaffold>
      <main class={styles.page}>
        {track && <VideoSurface track={track} />}
        <header>
          <MyOnlyIconButton icon={ChevronLeft} size={26} label="返回" onClick={() => page.close()} />
          <span class={styles.space} />
          {bar}
        </header>
        <div class={styles.content}>
          <div class={styles.theme}>{theme}</div>
          <div class={styles.bottom}>
            <Option
              label="麦克风"
              icons={[Mic, MicOff]}
              isOn={!joinMeetMute.value}
              onClick={() => {
                joinMeetMute.value = !joinMeetMute.value;
              }}
            />
            <Option
              label="摄像头"
              icons={[Video, VideoOff]}
              isOn={joinMeetVideoOpen.value}
              onClick={preview.clickCamera}
            />
            {options}
            {start && (
              <MyTextButton class={styles.start} data-autofocus data-harm onClick={start.run}>
                {start.title}
              </MyTextButton>
            )}
          </div>
        </div>
      </main>
    </BaseScaffold>
  );
}
