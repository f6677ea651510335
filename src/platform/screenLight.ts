import { onAbort } from '../core/abortSignals';
import { hostChannel } from '../host/channels';

let isOn = false;
let lock: Promise<WakeLockSentinel | undefined> | undefined;

/** Called again each time the page becomes visible, because browsers release the lock of a hidden page. */
function requestLock() {
  if (!isOn || document.visibilityState !== 'visible') return;
  lock = navigator.wakeLock?.request('screen').catch(() => undefined);
}

const channel = hostChannel('screenLight', {
  async keep({ on }) {
    isOn = on;
    if (on) return requestLock();
    await (await lock)?.release();
  },
});
document.addEventListener('visibilitychange', requestLock);

/** Prevents the screen from turning off until `abortSignal` is aborted. */
export function keepScreenOn(abortSignal: AbortSignal) {
  channel.tell('keep', { on: true });
  onAbort(abortSignal, () => channel.tell('keep', { on: false }));
}
