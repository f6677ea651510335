import { useLayoutEffect, useRef } from 'preact/hooks';
import { clickedEmailAction, clickedTelAction, clickedUrlAction } from '../textActions';
import { cleanHtml } from './cleanHtml';
import { addReadableColours } from './colours';
import { showEmbeddedImages } from './images';
import styles from './minutesText.module.css';

/** Shows actions for a tapped link. Otherwise the link would replace the application in its window. */
function showLinkActions(event: MouseEvent) {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  const [, kind, address = ''] = /^(mailto:|tel:)?(.*)/.exec(link.getAttribute('href') ?? '') ?? [];
  if (kind === 'mailto:') clickedEmailAction(address);
  else if (kind === 'tel:') clickedTelAction(address);
  else if (address) clickedUrlAction(address);
}

/** The text of the minutes, read-only. */
export function MinutesText({ html }: { html: string }) {
  const body = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = body.current as HTMLElement;
    element.innerHTML = cleanHtml(html);
    addReadableColours(element);
    void showEmbeddedImages(element);
    element.addEventListener('click', showLinkActions);
  }, [html]);
  return <div ref={body} class={`${styles.text} ${styles.sheet}`} data-zoomed />;
}
