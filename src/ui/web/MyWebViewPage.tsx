import { useSignal } from '@preact/signals';
import { navigation } from '../../core/navigation';
import { Waiting } from '../overlays/Waiting';
import { TitledPage } from '../pages/TitledPage';
import styles from './MyWebViewPage.module.css';

/** Returns an absolute http or https URL. Other protocols could run scripts or open other applications. */
function safeUrl(url: string): string | undefined {
  try {
    const { protocol, href } = new URL(url, location.href);
    return /^https?:$/.test(protocol) ? href : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Shows a page of the service's web site, such as the privacy policy. The page can't access the application. It never
 * gets the focus, because no key would lead out of it.
 */
export function openWebPage(url: string, title: string) {
  const src = safeUrl(url);
  if (!src) return;
  navigation.show('/web', () => {
    const isLoaded = useSignal(false);
    return (
      <TitledPage title={title}>
        {!isLoaded.value && <Waiting />}
        <iframe
          class={styles.frame}
          src={src}
          title={title || '网页'}
          sandbox="allow-scripts allow-popups"
          referrerpolicy="no-referrer"
          tabIndex={-1}
          onLoad={() => {
            isLoaded.value = true;
          }}
        />
      </TitledPage>
    );
  });
}

/** Opens a link of a chat message or of minutes in a new window, outside the application. */
export function openLink(url: string) {
  const href = safeUrl(url);
  if (href) window.open(href, '_blank', 'noopener,noreferrer');
}
