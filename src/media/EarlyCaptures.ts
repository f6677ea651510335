import { onAbort } from '../core/abortSignals';
import { logger } from '../core/log';
import { isAllowed } from '../platform/web/capture';
import type { MediaDevices } from './MediaDevices';
import type { Source } from './sources';

const log = logger('OwnMedia');

/** Opens the microphone and the camera while the client is still joining the room, so that others see them sooner. */
export class EarlyCaptures {
  readonly #captures = new Map<
    Source,
    { track: ReturnType<Source['capture']>; isAllowed: boolean; hasFailed: boolean }
  >();

  constructor(private devices: MediaDevices) {}

  begin(source: Source, wanted: AbortSignal) {
    const early = { track: source.capture(this.devices), isAllowed: false, hasFailed: false };
    this.#captures.set(source, early);
    onAbort(wanted, () => {
      // after `take`, the track belongs to the producer
      if (this.#captures.get(source) !== early) return;
      this.#captures.delete(source);
      early.track.then((track) => track?.stop()).catch(() => {});
    });
    const hasOpened = () => {
      early.isAllowed = true;
    };
    early.track.then(hasOpened, (error) => {
      log.warning(`could not open ${source.sending.source} while joining: ${error}`);
      early.hasFailed = true;
    });
    void isAllowed(source.sending.source === 'mic' ? 'microphone' : 'camera').then((isAllowed) => {
      early.isAllowed ||= isAllowed;
    });
  }

  has = (source: Source) => this.#captures.has(source);

  /** Whether the device is open, or will be, because the user has allowed it before. */
  willOpen(source: Source) {
    const early = this.#captures.get(source);
    return Boolean(early?.isAllowed && !early.hasFailed);
  }

  take(source: Source) {
    const early = this.#captures.get(source);
    this.#captures.delete(source);
    return early?.track;
  }
}
