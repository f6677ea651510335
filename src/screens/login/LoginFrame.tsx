import type { ComponentChildren } from 'preact';
import type { Page } from '../../core/navigation';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { TitledPage } from '../../ui/pages/TitledPage';
import styles from './LoginFrame.module.css';

interface Props {
  page: Pick<Page, 'onBack'>;
  /** Nothing lies before this page: a step back leaves the application in the background. */
  isFirst?: boolean;
  /** What the back icon does, when not one step back. */
  back?: () => void;
  children: ComponentChildren;
}

/** The frame of the pages with one form: a title block, fields and a wide button below each other. */
export function LoginFrame({ page, isFirst, back, children }: Props) {
  if (isFirst)
    page.onBack = () => {
      methodChannelManager.goToBackground();
      return true;
    };
  return (
    <TitledPage class={styles.page} back={isFirst ? false : back} hiddenLine>
      <div class={styles.form}>{children}</div>
    </TitledPage>
  );
}

/** Text buttons in a row, with lines between those that belong together. */
export const Links = ({ children, atEnd }: { children: ComponentChildren; atEnd?: boolean }) => (
  <div class={`${styles.links} ${atEnd ? styles.atEnd : ''}`}>{children}</div>
);

/** Pushes what follows to the other side. */
export const Spacer = () => <span class={styles.space} />;
