import { onAbort } from '../core/abortSignals';
import { hostChannel } from '../host/channels';

let isKept = false;
let lock: Promise<WakeLockSentinel | undefined> | undefined;

/** A browser lets go of it whenever the page is hidden. */
function takeLock() {
  if (!isKept || document.visibilityState !== 'visible') return;
  lock = navigator.wakeLock?.request('screen').catch(() => undefined);
}

const channel = hostChannel('screenLight', {
  async keep({ on }) {
    isKept = on;
    if (on) return takeLock();
    await (await lock)?.release();
  },
});
document.addEventListener('visibilitychange', takeLock);

/** Until `abortSignal` ends the screen doesn't go dark, though nobody touches it. */
export function keepScreenOn(abortSignal: AbortSignal) {
  channel.tell('keep', { on: true });
  onAbort(abortSignal, () => channel.tell('keep', { on: false }));
}
