import { ChevronLeft, X } from 'lucide';
import type { ComponentChildren } from 'preact';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './Panel.module.css';
import { PanelFrame, type PanelFrameProps } from './PanelFrame';
import { TitleBand } from './TitleBand';

interface BarProps {
  title: string;
  /** A prompt above the title. */
  subtitle?: string;
  /** The control at the left edge. */
  leading: ComponentChildren;
  /** Controls at the right edge. */
  actions?: ComponentChildren;
  showDivider?: boolean;
}

export const MeetingNavWidget = ({ title, subtitle, leading, actions, showDivider = true }: BarProps) => (
  <header class={`${styles.bar} ${showDivider ? styles.divided : ''}`}>
    {subtitle && <p class={styles.subtitle}>{subtitle}</p>}
    <TitleBand title={title} left={leading} right={actions} />
  </header>
);

interface PanelProps extends PanelFrameProps, Partial<BarProps> {
  title: string;
  /** What a back icon does, in place of the one that closes. */
  back?: () => void;
  class?: string;
}

/** A panel with a title bar. */
export const Panel = ({ page, leading, back, fits, class: look, children, ...bar }: PanelProps) => (
  <PanelFrame page={page} title={bar.title} fits={fits}>
    <MeetingNavWidget
      {...bar}
      leading={
        leading ??
        (back ? (
          <MyOnlyIconButton icon={ChevronLeft} size={26} label="返回" onClick={back} />
        ) : (
          <MyOnlyIconButton icon={X} size={24} label="关闭" onClick={() => page.close()} />
        ))
      }
    />
    <div class={`${styles.body} ${look ?? ''}`}>{children}</div>
  </PanelFrame>
);
