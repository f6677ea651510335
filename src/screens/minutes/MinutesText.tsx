import { useLayoutEffect, useRef } from 'preact/hooks';
import { clickedEmailAction, clickedTelAction, clickedUrlAction } from '../textActions';
import { cleanHtml } from './cleanHtml';
import { showReadably } from './colours';
import styles from './minutesText.module.css';

/** A link that somebody wrote never leads away from here. */
function followLink(event: MouseEvent) {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  const [, kind, address = ''] = /^(mailto:|tel:)?(.*)/.exec(link.getAttribute('href') ?? '') ?? [];
  if (kind === 'mailto:') clickedEmailAction(address);
  else if (kind === 'tel:') clickedTelAction(address);
  else if (address) clickedUrlAction(address);
}

/** The body of the minutes, to be read. */
export function MinutesText({ html }: { html: string }) {
  const body = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = body.current as HTMLElement;
    element.innerHTML = cleanHtml(html);
    showReadably(element);
    element.addEventListener('click', followLink);
  }, [html]);
  return <div ref={body} class={`${styles.text} ${styles.sheet}`} data-zoomed />;
}
