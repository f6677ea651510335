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

interface PanelProps extends Partial<Omit<BarProps, 'title'>> {
  page: Pick<Page, 'close'>;
  title: string;
  /** On a phone only as high as its content. */
  fits?: boolean;
  class?: string;
  children: ComponentChildren;
}

/**
 * A page that leaves the one below in sight: from below on a phone, the right half on pad and TV. A tap beside it
 * closes it and no other.
 */
export function Panel({ page, title, leading, fits, class: look, children, ...bar }: PanelProps) {
  const close = () => page.close();
  return (
    <div class={styles.page}>
      <div class={styles.beside} onClick={close} aria-hidden="true" />
      <Scope class={`${styles.panel} ${fits ? styles.fits : ''}`} role="dialog" aria-modal aria-label={title}>
        <MeetingNavWidget
          {...bar}
          title={title}
          leading={leading ?? <MyOnlyIconButton icon={X} size={24} label="关闭" onClick={close} />}
        />
        <div class={`${styles.body} ${look ?? ''}`}>{children}</div>
      </Scope>
    </div>
  );
}
