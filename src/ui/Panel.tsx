import { X } from 'lucide';
import type { ComponentChildren } from 'preact';
import type { Page } from '../core/navigation';
import { MyOnlyIconButton } from './buttons';
import styles from './Panel.module.css';
import { Scope } from './Scope';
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

interface FrameProps {
  page: Pick<Page, 'close'>;
  title: string;
  /** On a phone only as high as its content. */
  fits?: boolean;
  class?: string;
  children: ComponentChildren;
}

/**
 * What leaves the page below in sight: from below on a phone, the right half on pad and TV. A tap beside it
 * closes it and no other. Its own content begins with a `header`.
 */
export const PanelFrame = ({ page, title, fits, class: look, children }: FrameProps) => (
  <div class={`${styles.page} ${look ?? ''}`}>
    <div class={styles.beside} onClick={() => page.close()} aria-hidden="true" />
    <Scope class={`${styles.panel} ${fits ? styles.fits : ''}`} role="dialog" aria-modal aria-label={title}>
      {children}
    </Scope>
  </div>
);

type PanelProps = FrameProps & Partial<BarProps>;

/** A panel with a title bar. */
export const Panel = ({ page, leading, fits, class: look, children, ...bar }: PanelProps) => (
  <PanelFrame page={page} title={bar.title} fits={fits}>
    <MeetingNavWidget
      {...bar}
      leading={leading ?? <MyOnlyIconButton icon={X} size={24} label="关闭" onClick={() => page.close()} />}
    />
    <div class={`${styles.body} ${look ?? ''}`}>{children}</div>
  </PanelFrame>
);
