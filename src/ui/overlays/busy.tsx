import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { Scope } from '../focus/Scope';
import { Spinner } from '../small/Spinner';
import box from './box.module.css';
import styles from './busy.module.css';
import { openLayer } from './Layers';

let shown: AbortController | undefined;
// nobody hears any more of what it was shown for
EventBus.on('sessionExpired', () => shown?.abort());

export const LoadingDialog = ({ title }: { title: string }) => (
  <div class={`${box.box} ${styles.busy}`} role="status">
    <Spinner />
    {title}
  </div>
);

/**
 * Shows the one busy indicator, in place of one that is shown. It goes with the answered function, which closes
 * nothing else. A touch closes it before, and the work goes on; so does a step back, which may also call it off.
 */
export function showBusy(title = '请求中...', callOff = () => {}): () => void {
  shown?.abort();
  const mine = new AbortController();
  shown = mine;
  void openLayer<'touched'>(
    (close) => (
      <Scope
        class={styles.barrier}
        role="dialog"
        aria-busy
        aria-label={title}
        onClick={() => close('touched')}
      >
        <LoadingDialog title={title} />
      </Scope>
    ),
    mine.signal,
    true, // it tells of what somebody has asked for
  ).then((how) => how || mine.signal.aborted || callOff());
  return () => mine.abort();
}

/** So long nobody has to be told to wait, in milliseconds; half a second is what every write takes. */
const SHOW_AFTER_MS = 1100;

/** Shows the busy indicator for what takes its time; until then people go on. */
export async function ifSlow(work: Promise<unknown>, callOff?: () => void) {
  let done = () => {};
  const stopWaiting = clock.after(SHOW_AFTER_MS, () => {
    done = showBusy(undefined, callOff);
  });
  await work.catch(() => {});
  stopWaiting();
  done();
}

/** Shows the busy indicator while something is under way. */
export async function whileBusy<T>(work: Promise<T>, title?: string, callOff?: () => void): Promise<T> {
  const done = showBusy(title, callOff);
  try {
    return await work;
  } finally {
    done();
  }
}
