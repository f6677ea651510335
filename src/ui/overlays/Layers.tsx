import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { clock } from '../../core/clock';
import { navigation, type Page } from '../../core/navigation';
import { IgnoreEarlyTaps } from '../focus/IgnoreEarlyTaps';
import { isHandlingPress } from '../focus/press';
import { isUnseen } from '../focus/reactionTime';
import { IsCovered } from '../focus/Scope';
import { ErrorBoundary } from '../pages/ErrorBoundary';
import styles from './Layers.module.css';

interface Layer {
  id: number;
  content: ComponentChildren;
  /** The page that was on top when the layer opened. */
  page?: Page;
}

const layers = signal<readonly Layer[]>([]);
const notices = signal<readonly Layer[]>([]);
let lastId = 0;

const topPage = () => navigation.pages.value[navigation.pages.value.length - 1];
/**
 * Whether a newer page covers a layer and its page. Example: a call arrives while the user chooses a time in a form. A
 * layer whose page has closed stays visible.
 */
const isCovered = (page: Page | undefined) =>
  page !== undefined && page !== topPage() && navigation.pages.value.includes(page);

/** Adds a layer. Returns a function that removes it. */
function addTo(list: typeof layers, content: ComponentChildren, page?: Page) {
  const layer = { id: ++lastId, content, page };
  list.value = [...list.value, layer];
  return () => {
    list.value = list.value.filter((other) => other !== layer);
  };
}

/**
 * Opens a dialog or menu in front of the pages, and returns the value passed to `close`. Escape, the back key and
 * `abortSignal` close it, too. Pages that open later cover it. `isRequested`: the user has opened it by a press.
 * Otherwise it ignores taps and Escape at first, because they were meant for the page behind it.
 */
export function openLayer<T>(
  render: (close: (result?: T) => void) => ComponentChildren,
  abortSignal?: AbortSignal,
  isRequested = isHandlingPress(),
): Promise<T | undefined> {
  return new Promise((resolve) => {
    if (abortSignal?.aborted) return resolve(undefined);
    const lifetime = new AbortController();
    const close = (result?: T) => {
      if (lifetime.signal.aborted) return;
      lifetime.abort();
      remove();
      resolve(result);
    };
    const page = topPage();
    const remove = addTo(
      layers,
      <>
        <ErrorBoundary giveUp={close}>{render(close)}</ErrorBoundary>
        {!isRequested && <IgnoreEarlyTaps />}
      </>,
      page,
    );
    abortSignal?.addEventListener('abort', () => close(), { signal: lifetime.signal });
    navigation.onBack(() => {
      if (isCovered(page)) return false;
      if (isRequested || !isUnseen()) close();
      return true;
    }, lifetime.signal);
  });
}

/** Returns the signal of the top page. Menus use it to close with their page. */
export const topPageSignal = () => topPage()?.signal;

/** Shows `content` in front of everything else for a limited time. It doesn't take the focus. */
export async function showBriefly(content: ComponentChildren, ms: number) {
  const remove = addTo(notices, content);
  await clock.sleep(ms);
  remove();
}

const renderLayer = ({ id, content, page }: Layer) => (
  <IsCovered.Provider key={id} value={isCovered(page)}>
    {content}
  </IsCovered.Provider>
);

/** All open dialogs, menus and notices. Rendered once, after the pages, so that it is in front of them. */
export const Layers = () => (
  <>
    {layers.value.map(renderLayer)}
    <div class={styles.notices} role="status">
      {notices.value.map(renderLayer)}
    </div>
  </>
);
