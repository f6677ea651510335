import type { PushMessage } from '../../service/World';
import type { Dice } from './Dice';
import type { Socket } from './sockets';
import { OwnTime, type WorldTime } from './WorldTime';

/** The ways from a device to the service, to the SFU, and that of the media. */
export type Part = 'service' | 'sfu' | 'media';

/** What one device has between it and the service. */
export class Network {
  readonly sockets = new Set<Socket>();
  /** Also of whatever arrives there. */
  readonly device: OwnTime;
  readonly #backAt: Record<Part, number> = { service: 0, sfu: 0, media: 0 };
  /** Until when which way takes so much longer. */
  readonly #slow: Record<Part, { until: number; by: number }> = {
    service: { until: 0, by: 0 },
    sfu: { until: 0, by: 0 },
    media: { until: 0, by: 0 },
  };
  /** Ends what is wrong now. */
  readonly #ends = new Set<() => void>();
  /** What becomes of a push: `deliver` passes it on, as often as it is called. */
  push = (_message: PushMessage, deliver: () => void, _socket: Socket) => deliver();

  constructor(
    readonly time: WorldTime,
    readonly dice: Dice,
  ) {
    this.device = new OwnTime(time);
  }

  isAway = (part: Part) => this.#backAt[part] > this.time.elapsed();

  /** Something is wrong for `ms`, unless all is well before. */
  trouble(ms: number): Promise<void> {
    return new Promise((over) => {
      this.#ends.add(over);
      void this.time.sleep(ms).then(() => this.#ends.delete(over) && over());
    });
  }

  /** Carries nothing for `ms`. `breaks`: the connections of before turn out to be broken then, with all that waited. */
  async cut(parts: readonly Part[], ms: number, breaks: boolean) {
    const backAt = this.time.elapsed() + ms;
    for (const part of parts) this.#backAt[part] = Math.max(this.#backAt[part], backAt);
    await this.trouble(ms);
    if (breaks) for (const socket of this.sockets) if (parts.includes(socket.part)) socket.break();
  }

  /** Takes `by` longer each way for `ms`. */
  slow(parts: readonly Part[], ms: number, by: number) {
    for (const part of parts) this.#slow[part] = { until: this.time.elapsed() + ms, by };
  }

  /** How much longer something takes that sets out now. It overtakes nothing that was slow. */
  delay(part: Part) {
    const { until, by } = this.#slow[part];
    return Math.max(0, Math.min(by, until + by - this.time.elapsed()));
  }

  mend() {
    Object.assign(this.#backAt, { service: 0, sfu: 0, media: 0 });
    for (const slow of Object.values(this.#slow)) slow.until = Math.min(slow.until, this.time.elapsed());
    for (const end of this.#ends) end();
    this.#ends.clear();
  }

  /** Things go this way in their order; what an outage holds up arrives some time after it. */
  way(part: Part) {
    const { time, dice } = this;
    let last = Promise.resolve();
    return (deliver: () => void) => {
      const due = time.elapsed() + this.delay(part) + 10 + 20 * dice.next();
      last = last.then(async () => {
        if (due > time.elapsed()) await time.sleep(due - time.elapsed());
        while (this.isAway(part)) await time.sleep(100 + 1000 * dice.next());
        deliver();
      });
    };
  }
}
