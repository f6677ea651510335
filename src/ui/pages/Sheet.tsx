import { X } from 'lucide';
import type { ComponentChildren } from 'preact';
import { MyOnlyIconButton } from '../small/buttons';
import { PanelFrame, type PanelFrameProps } from './PanelFrame';
import styles from './Sheet.module.css';

type Props = PanelFrameProps & {
  subTitle?: string;
  /** Shows the title in red. */
  isRed?: boolean;
  /** An avatar before the title. */
  picture?: ComponentChildren;
};

/** A small panel with a few actions. On a TV, the close button has the focus at first. */
export const Sheet = ({ subTitle, isRed, picture, children, ...frame }: Props) => (
  <PanelFrame height="content" {...frame}>
    <header class={styles.header}>
      {picture}
      <div class={styles.texts}>
        <h1 class={`${styles.title} ${isRed ? styles.red : ''}`}>{frame.title}</h1>
        {subTitle && <p class={styles.subTitle}>{subTitle}</p>}
      </div>
      <MyOnlyIconButton icon={X} size={24} label="关闭" data-autofocus onClick={() => frame.page.close()} />
    </header>
    <div class={styles.body} data-uncropped>
      {children}
    </div>
  </PanelFrame>
);
