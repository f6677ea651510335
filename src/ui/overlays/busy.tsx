import { anySignal } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { session } from '../../core/session';
import { Scope } from '../focus/Scope';
import { Spinner } from '../small/Spinner';
import box from './box.module.css';
import styles from './busy.module.css';
import { openLayer } from './Layers';

/** Aborting it closes the busy indicator that is open. */
let current: AbortController | undefined;

export const LoadingDialog = ({ title }: { title: string }) => (
  <div class={`${box.box} ${styles.busy}`} role="status">
    <Spinner />
    {title}
  </div>
);

/**
 * Shows the busy indicator and closes an earlier one. Returns a function that closes it. The user can also close it by
 * a tap, which doesn't stop the work, or by Escape, which calls `cancel`. It also closes when the session ends, because
 * requests don't return after that.
 */
export function showBusy(title = '请求中...', cancel = () => {}): () => void {
  current?.abort();
  const indicator = new AbortController();
  current = indicator;
  const abortSignal = anySignal(indicator.signal, session.signal);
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
    abortSignal,
    true,
  ).then((result) => result || abortSignal.aborted || cancel());
  return () => indicator.abort();
}

/** Longer than most requests take. One that changes something usually takes 500 ms. */
const SHOW_AFTER_MS = 1100;

/** Shows the busy indicator only if the work takes longer than usual. */
export async function showBusyIfSlow(work: Promise<unknown>, cancel?: () => void) {
  let done = () => {};
  const show = () => {
    done = showBusy(undefined, cancel);
  };
  const stopTimer = clock.after(SHOW_AFTER_MS, show, session.signal);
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
