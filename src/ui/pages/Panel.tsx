import { ChevronLeft, X } from 'lucide';
import type { ComponentChildren } from 'preact';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './Panel.module.css';
import { PanelFrame, type PanelFrameProps } from './PanelFrame';
import { TitleBand } from './TitleBand';

interface Props extends PanelFrameProps {
  /** A short text above the title. */
  subtitle?: string;
  /** Replaces the close icon with a back icon that calls this. */
  back?: () => void;
  /** Replaces both icons. */
  leading?: ComponentChildren;
  /** Buttons at the right edge. */
  actions?: ComponentChildren;
  showDivider?: boolean;
  class?: string;
}

/** A panel with a title bar. */
export function Panel({ subtitle, back, leading, actions, showDivider = true, ...props }: Props) {
  const { class: className, children, ...frame } = props;
  const icon = back ? (
    <MyOnlyIconButton icon={ChevronLeft} size={26} label="返回" onClick={back} />
  ) : (
    <MyOnlyIconButton icon={X} size={24} label="关闭" onClick={() => frame.page.close()} />
  );
  return (
    <PanelFrame {...frame}>
      <header class={`${styles.bar} ${showDivider ? styles.divided : ''}`}>
        {subtitle && <p class={styles.subtitle}>{subtitle}</p>}
        <TitleBand title={frame.title} left={leading ?? icon} right={actions} />
      </header>
      <div class={`${styles.body} ${className ?? ''}`}>{children}</div>
    </PanelFrame>
  );
}
