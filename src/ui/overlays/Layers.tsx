import { signal } from '@preact/signals';
import { type ComponentChildren, Fragment } from 'preact';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { IgnoreEarlyTaps } from '../focus/IgnoreEarlyTaps';
import { isHandlingPress } from '../focus/press';
import { isUnseen } from '../focus/reactionTime';
import { ErrorBoundary } from '../pages/ErrorBoundary';
import styles from './Layers.module.css';

interface Layer {
  id: number;
  drawn: ComponentChildren;
}

const layers = signal<readonly Layer[]>([]);
const notices = signal<readonly Layer[]>([]);
let lastId = 0;

function put(list: typeof layers, drawn: ComponentChildren) {
  const layer = { id: ++lastId, drawn };
  list.value = [...list.value, layer];
  return () => {
    list.value = list.value.filter((other) => other !== layer);
  };
}

/**
 * Lays something over the pages. It closes once and closes nothing else: by its own `close`, by a step back, or
 * with `abortSignal`. Answers what it was closed with. What nobody has asked for takes neither a tap nor a step back that was
 * meant for what lies below.
 */
export function openLayer<T>(
  draw: (close: (answer?: T) => void) => ComponentChildren,
  abortSignal?: AbortSignal,
  isAskedFor = isHandlingPress(),
): Promise<T | undefined> {
  return new Promise((answer) => {
    if (abortSignal?.aborted) return answer(undefined);
    const shown = new AbortController();
    const close = (result?: T) => {
      if (shown.signal.aborted) return;
      shown.abort();
      remove();
      answer(result);
    };
    const remove = put(
      layers,
      <>
        <ErrorBoundary giveUp={close}>{draw(close)}</ErrorBoundary>
        {!isAskedFor && <IgnoreEarlyTaps />}
      </>,
    );
    abortSignal?.addEventListener('abort', () => close(), { signal: shown.signal });
    navigation.onBack(() => {
      if (isAskedFor || !isUnseen()) close();
      return true;
    }, shown.signal);
  });
}

/** What belongs to the page on top closes with it. */
export const pageOnTop = () => navigation.pages.value[navigation.pages.value.length - 1]?.signal;

/** Shows something above everything else for a while; nobody has to answer it. */
export async function showAbove(drawn: ComponentChildren, ms: number) {
  const remove = put(notices, drawn);
  await clock.sleep(ms);
  remove();
}

const draw = ({ id, drawn }: Layer) => <Fragment key={id}>{drawn}</Fragment>;

/** What lies above the pages; mounted once, after them. */
export const Layers = () => (
  <>
    {layers.value.map(draw)}
    <div class={styles.notices} role="status">
      {notices.value.map(draw)}
    </div>
  </>
);
