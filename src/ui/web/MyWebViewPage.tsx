import { useSignal } from '@preact/signals';
import { navigation } from '../../core/navigation';
import { Waiting } from '../overlays/Waiting';
import { TitledPage } from '../pages/TitledPage';
import styles from './MyWebViewPage.module.css';

/** The address when it is one of the web; other kinds could run script or reach into the device. */
function webAddress(address: string): string | undefined {
  try {
    const { protocol, href } = new URL(address, location.href);
    return /^https?:$/.test(protocol) ? href : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Shows a page of the service's own web site, such as the privacy policy. It cannot reach the application,
 * and the keys never get into it, from where they would not return.
 */
export function openWebPage(address: string, title: string) {
  const src = webAddress(address);
  if (!src) return;
  navigation.show('/web', () => {
    const hasCome = useSignal(false);
    return (
      <TitledPage title={title}>
        {!hasCome.value && <Waiting />}
        <iframe
          class={styles.frame}
          src={src}
          title={title || '网页'}
          sandbox="allow-scripts allow-popups"
          referrerpolicy="no-referrer"
          tabIndex={-1}
          onLoad={() => {
            hasCome.value = true;
          }}
        />
      </TitledPage>
    );
  });
}

/** Opens a link that somebody wrote, outside the application. */
export function openLink(address: string) {
  const href = webAddress(address);
  if (href) window.open(href, '_blank', 'noopener,noreferrer');
}
