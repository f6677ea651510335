import type { ComponentChildren } from 'preact';
import type { Page } from '../../core/navigation';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { TitledPage } from '../../ui/pages/TitledPage';
import styles from './LoginFrame.module.css';

interface Props {
  page: Pick<Page, 'onBack'>;
  /** Whether this is the first page, on which Back puts the application into the background. */
  isFirst?: boolean;
  /** Replaces the action of the back icon. */
  back?: () => void;
  children: ComponentChildren;
}

/** The layout of pages with a form: a title, fields and a wide button. */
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

/** A row of text buttons. `<hr />` draws a line between two of them. */
export const Links = ({ children, atEnd }: { children: ComponentChildren; atEnd?: boolean }) => (
  <div class={`${styles.links} ${atEnd ? styles.atEnd : ''}`}>{children}</div>
);

/** Aligns the following buttons to the end of the row. */
export const Spacer = () => <span class={styles.space} />;
