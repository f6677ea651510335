import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { Scope } from '../focus/Scope';
import { Spinner } from '../small/Spinner';
import box from './box.module.css';
import styles from './busy.module.css';
import { openLayer } from './Layers';

/** Closes the busy indicator that is open. */
let current: AbortController | undefined;
// The request that it was opened for gets no response any more.
EventBus.on('sessionExpired', () => current?.abort());

export const LoadingDialog = ({ title }: { title: string }) => (
  <div class={`${box.box} ${styles.busy}`} role="status">
    <Spinner />
    {title}
  </div>
);

/**
 * Shows the busy indicator and closes an earlier one. Returns a function that closes it. The user can close it by a
 * tap, then the work continues. Escape also closes it and calls `cancel`.
 */
export function showBusy(title = '请求中...', cancel = () => {}): () => void {
  current?.abort();
  const indicator = new AbortController();
  current = indicator;
  void openLayer<'tapped'>(
    (close) => (
      <Scope
        class={styles.barrier}
        role="dialog"
        aria-busy
        aria-label={title}
        onClick={() => close('tapped')}
      >
        <LoadingDialog title={title} />
      </Scope>
    ),
    indicator.signal,
    true,
  ).then((result) => result || indicator.signal.aborted || cancel());
  return () => indicator.abort();
}

/** A request that changes something usually takes 500 ms. */
const SHOW_AFTER_MS = 1100;

/** Shows the busy indicator only if the work takes longer than usual. */
export async function showBusyIfSlow(work: Promise<unknown>, cancel?: () => void) {
  let done = () => {};
  const stopTimer = clock.after(SHOW_AFTER_MS, () => {
    done = showBusy(undefined, cancel);
  });
  await work.catch(() => {});
  stopTimer();
  done();
}

/** Shows the busy indicator until the work is done. Returns its result. */
export async function whileBusy<T>(work: Promise<T>, title?: string, cancel?: () => void): Promise<T> {
  const done = showBusy(title, cancel);
  try {
    return await work;
  } finally {
    done();
  }
}
