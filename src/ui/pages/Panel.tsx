import { ChevronLeft, X } from 'lucide';
import type { ComponentChildren } from 'preact';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './Panel.module.css';
import { PanelFrame, type PanelFrameProps } from './PanelFrame';
import { TitleBand } from './TitleBand';

interface Props extends PanelFrameProps {
  /** A prompt above the title. */
  subtitle?: string;
  /** What a back icon does, in place of the one that closes. */
  back?: () => void;
  /** A control at the left edge in place of both. */
  leading?: ComponentChildren;
  /** Controls at the right edge. */
  actions?: ComponentChildren;
  showDivider?: boolean;
  class?: string;
}

/** A panel with a title bar. */
export function Panel({ subtitle, back, leading, actions, showDivider = true, ...props }: Props) {
  const { class: look, children, ...frame } = props;
  const leave = back ? (
    <MyOnlyIconButton icon={ChevronLeft} size={26} label="返回" onClick={back} />
  ) : (
    <MyOnlyIconButton icon={X} size={24} label="关闭" onClick={() => frame.page.close()} />
  );
  return (
    <PanelFrame {...frame}>
      <header class={`${styles.bar} ${showDivider ? styles.divided : ''}`}>
        {subtitle && <p class={styles.subtitle}>{subtitle}</p>}
        <TitleBand title={frame.title} left={leading ?? leave} right={actions} />
      </header>
      <div class={`${styles.body} ${look ?? ''}`}>{children}</div>
    </PanelFrame>
  );
}
