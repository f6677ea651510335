import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { atEnd, whenever } from '../core/lifetime';
import { logger } from '../core/log';
import type { Producer } from '../sfu/Producer';
import type { Notices } from './protocol';
import type { SignalClient } from './SignalClient';
import { unwatched, watched } from './sources';

const log = logger('OwnMedia');

/** Nobody needs a good picture that nobody sees: until `life` ends, the camera then sends less. */
export function sendLessUnwatched(
  { events, connected }: SignalClient,
  cwebcam: ReadonlySignal<Producer | undefined>,
  life: AbortSignal,
) {
  /** The camera that nobody watches. Who is cut off can't be told that somebody does. */
  const unseen = signal<string | undefined>(undefined);
  const follow = ({ producerId, subscribedStatus }: Notices['subscribedStatus']) => {
    if (subscribedStatus === 0) unseen.value = producerId;
    else if (unseen.value === producerId) unseen.value = undefined;
  };
  events.on('subscribedStatus', follow, life);
  const forget = effect(() => {
    if (!connected.value) unseen.value = undefined;
  });
  const isUnseen = computed(() => unseen.value !== undefined && unseen.value === cwebcam.value?.id);
  const stop = whenever(isUnseen, (meanwhile) => {
    const camera = cwebcam.value!;
    const encode = (encoding: typeof watched) => {
      if (camera.closed) return;
      camera.setRtpEncodingParameters(encoding).catch((error) => log.warning(`camera encoding: ${error}`));
    };
    encode(unwatched);
    atEnd(meanwhile, () => encode(watched));
  });
  atEnd(life, () => {
    forget();
    stop();
  });
}
