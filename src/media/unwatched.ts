import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { onAbort, whileTrue } from '../core/abortSignals';
import { logger } from '../core/log';
import type { Producer } from '../sfu/Producer';
import type { Notices } from './protocol';
import type { SignalClient } from './SignalClient';
import { unwatchedEncoding, watchedEncoding } from './sources';

const log = logger('OwnMedia');

/** Sends the camera in low quality while no member subscribes to it, until `abortSignal` is aborted. */
export function lowerUnwatchedCamera(
  { events, connected }: SignalClient,
  cwebcam: ReadonlySignal<Producer | undefined>,
  abortSignal: AbortSignal,
) {
  /** The id of the producer to which no member subscribes. */
  const unwatchedId = signal<string | undefined>(undefined);
  const update = ({ producerId, subscribedStatus }: Notices['subscribedStatus']) => {
    if (subscribedStatus === 0) unwatchedId.value = producerId;
    else if (unwatchedId.value === producerId) unwatchedId.value = undefined;
  };
  events.on('subscribedStatus', update, abortSignal);
  /**
   * While disconnected, the client would miss that a member subscribes again, so the camera returns to normal quality.
   */
  const stopReset = effect(() => {
    if (!connected.value) unwatchedId.value = undefined;
  });
  const isUnwatched = computed(
    () => unwatchedId.value !== undefined && unwatchedId.value === cwebcam.value?.id,
  );
  const stop = whileTrue(isUnwatched, (whileUnwatched) => {
    const camera = cwebcam.value!;
    const encode = (encoding: typeof watchedEncoding) => {
      if (camera.closed) return;
      camera
        .setRtpEncodingParameters(encoding)
        .catch((error) => log.warning(`could not change the camera encoding: ${error}`));
    };
    encode(unwatchedEncoding);
    onAbort(whileUnwatched, () => encode(watchedEncoding));
  });
  onAbort(abortSignal, () => {
    stopReset();
    stop();
  });
}
