import { atEnd } from '../core/lifetime';
import { logger } from '../core/log';
import { isAllowed } from '../platform/web/capture';
import type { MediaDevices } from './MediaDevices';
import type { Source } from './sources';

const log = logger('OwnMedia');

/** What is captured before the room is joined, until it is sent. It ends with `life`. */
export class EarlyCaptures {
  readonly #captures = new Map<Source, { coming: ReturnType<Source['capture']>; isSure: boolean }>();

  constructor(
    private devices: MediaDevices,
    private life: AbortSignal,
  ) {}

  begin(source: Source) {
    const early = { coming: source.capture(this.devices, this.life), isSure: false };
    this.#captures.set(source, early);
    const take = (track?: MediaStreamTrack) => {
      early.isSure = true;
      atEnd(this.life, () => track?.stop());
    };
    early.coming.then(take, (error) => {
      log.warning(`${source.sending.source} is not there from the start: ${error}`);
      this.#captures.delete(source);
    });
    void isAllowed(source.sending.source === 'mic' ? 'microphone' : 'camera').then((isAllowed) => {
      early.isSure ||= isAllowed;
    });
  }

  has = (source: Source) => this.#captures.has(source);

  /** It has come, or will: the person has allowed it. */
  isSure = (source: Source) => this.#captures.get(source)?.isSure ?? false;

  take(source: Source) {
    const early = this.#captures.get(source);
    this.#captures.delete(source);
    return early?.coming;
  }
}
