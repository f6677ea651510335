import { X } from 'lucide';
import { MyOnlyIconButton } from '../small/buttons';
import { PanelFrame, type PanelFrameProps } from './PanelFrame';
import styles from './Sheet.module.css';

type Props = PanelFrameProps & { subTitle?: string; titleClass?: string };

/** A card with a few things to choose from. The remote begins on its close button. */
export const Sheet = ({ subTitle, titleClass = '', children, ...frame }: Props) => (
  <PanelFrame fits="content" {...frame}>
    <header class={styles.header}>
      <div class={styles.texts}>
        <h1 class={`${styles.title} ${titleClass}`}>{frame.title}</h1>
        {subTitle && <p class={styles.subTitle}>{subTitle}</p>}
      </div>
      <MyOnlyIconButton icon={X} size={24} label="关闭" data-autofocus onClick={() => frame.page.close()} />
    </header>
    <div class={styles.body}>{children}</div>
  </PanelFrame>
);
