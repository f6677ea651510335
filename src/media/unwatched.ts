import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { onAbort, whileTrue } from '../core/abortSignals';
import { logger } from '../core/log';
import type { Producer } from '../sfu/Producer';
import type { Notices } from './protocol';
import type { SignalClient } from './SignalClient';
import { unwatched, watched } from './sources';

const log = logger('OwnMedia');

/** Nobody needs a good picture that nobody sees: until `abortSignal` ends, the camera then sends less. */
export function lowerUnwatchedCamera(
  { events, connected }: SignalClient,
  cwebcam: ReadonlySignal<Producer | undefined>,
  abortSignal: AbortSignal,
) {
  /** The camera that nobody watches. Who is cut off can't be told that somebody does. */
  const unseen = signal<string | undefined>(undefined);
  const follow = ({ producerId, subscribedStatus }: Notices['subscribedStatus']) => {
    if (subscribedStatus === 0) unseen.value = producerId;
    else if (unseen.value === producerId) unseen.value = undefined;
  };
  events.on('subscribedStatus', follow, abortSignal);
  const forget = effect(() => {
    if (!connected.value) unseen.value = undefined;
  });
  const isUnseen = computed(() => unseen.value !== undefined && unseen.value === cwebcam.value?.id);
  const stop = whileTrue(isUnseen, (meanwhile) => {
    const camera = cwebcam.value!;
    const encode = (encoding: typeof watched) => {
      if (camera.closed) return;
      camera.setRtpEncodingParameters(encoding).catch((error) => log.warning(`camera encoding: ${error}`));
    };
    encode(unwatched);
    onAbort(meanwhile, () => encode(watched));
  });
  onAbort(abortSignal, () => {
    forget();
    stop();
  });
}
