import type { PushMessage } from '../../service/Store';
import type { SeededRandom } from './SeededRandom';
import { DeviceTime, type SimulatedTime } from './SimulatedTime';
import type { Socket } from './sockets';

/** The ways from a device to the service, to the SFU, and that of the media. */
export type Link = 'service' | 'sfu' | 'media';

/** What one device has between it and the service. */
export class Network {
  readonly sockets = new Set<Socket>();
  /** Also of whatever arrives there. */
  readonly device: DeviceTime;
  readonly #backAt: Record<Link, number> = { service: 0, sfu: 0, media: 0 };
  /** Until when which way takes so much longer. */
  readonly #slow: Record<Link, { until: number; by: number }> = {
    service: { until: 0, by: 0 },
    sfu: { until: 0, by: 0 },
    media: { until: 0, by: 0 },
  };
  /** Ends what is wrong now. */
  readonly #ends = new Set<() => void>();
  /** What becomes of a push: `deliver` passes it on, as often as it is called. */
  push = (_message: PushMessage, deliver: () => void, _socket: Socket) => deliver();

  constructor(
    readonly time: SimulatedTime,
    readonly random: SeededRandom,
  ) {
    this.device = new DeviceTime(time);
  }

  isAway = (part: Link) => this.#backAt[part] > this.time.elapsed();

  /** Something is wrong for `ms`, unless all is well before. */
  trouble(ms: number): Promise<void> {
    return new Promise((over) => {
      this.#ends.add(over);
      void this.time.sleep(ms).then(() => this.#ends.delete(over) && over());
    });
  }

  /** Carries nothing for `ms`. `breaks`: the connections of before turn out to be broken then, with all that waited. */
  async cut(parts: readonly Link[], ms: number, breaks: boolean) {
    const backAt = this.time.elapsed() + ms;
    for (const part of parts) this.#backAt[part] = Math.max(this.#backAt[part], backAt);
    await this.trouble(ms);
    if (breaks) for (const socket of this.sockets) if (parts.includes(socket.part)) socket.break();
  }

  /** Takes `by` longer each way for `ms`. */
  slow(parts: readonly Link[], ms: number, by: number) {
    for (const part of parts) this.#slow[part] = { until: this.time.elapsed() + ms, by };
  }

  /** How much longer something takes that sets out now. It overtakes nothing that was slow. */
  delay(part: Link) {
    const { until, by } = this.#slow[part];
    return Math.max(0, Math.min(by, until + by - this.time.elapsed()));
  }

  restore() {
    Object.assign(this.#backAt, { service: 0, sfu: 0, media: 0 });
    for (const slow of Object.values(this.#slow)) slow.until = Math.min(slow.until, this.time.elapsed());
    for (const end of this.#ends) end();
    this.#ends.clear();
  }

  /** Things go this way in their order; what an outage holds up arrives some time after it. */
  orderedChannel(part: Link) {
    const { time, random } = this;
    let last = Promise.resolve();
    return (deliver: () => void) => {
      const due = time.elapsed() + this.delay(part) + 10 + 20 * random.next();
      last = last.then(async () => {
        if (due > time.elapsed()) await time.sleep(due - time.elapsed());
        while (this.isAway(part)) await time.sleep(100 + 1000 * random.next());
        deliver();
      });
    };
  }
}
