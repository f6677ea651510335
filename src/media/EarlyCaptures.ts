import { onAbort } from '../core/abortSignals';
import { logger } from '../core/log';
import { isAllowed } from '../platform/web/capture';
import type { MediaDevices } from './MediaDevices';
import type { Source } from './sources';

const log = logger('OwnMedia');

/** What is captured before the room is joined, until it is sent or switched off. */
export class EarlyCaptures {
  readonly #captures = new Map<
    Source,
    { coming: ReturnType<Source['capture']>; isSure: boolean; hasFailed: boolean }
  >();

  constructor(private devices: MediaDevices) {}

  begin(source: Source, wanted: AbortSignal) {
    const early = { coming: source.capture(this.devices, wanted), isSure: false, hasFailed: false };
    this.#captures.set(source, early);
    onAbort(wanted, () => {
      // what is sent by then only falls silent
      if (this.#captures.get(source) !== early) return;
      this.#captures.delete(source);
      early.coming.then((track) => track?.stop()).catch(() => {});
    });
    const take = () => {
      early.isSure = true;
    };
    early.coming.then(take, (error) => {
      log.warning(`${source.sending.source} is not there from the start: ${error}`);
      early.hasFailed = true;
    });
    void isAllowed(source.sending.source === 'mic' ? 'microphone' : 'camera').then((isAllowed) => {
      early.isSure ||= isAllowed;
    });
  }

  has = (source: Source) => this.#captures.has(source);

  /** It has come, or will: the person has allowed it. */
  isSure(source: Source) {
    const early = this.#captures.get(source);
    return Boolean(early?.isSure && !early.hasFailed);
  }

  take(source: Source) {
    const early = this.#captures.get(source);
    this.#captures.delete(source);
    return early?.coming;
  }
}
