import type { PushMessage } from '../../service/Store';
import type { SeededRandom } from './SeededRandom';
import { DeviceTime, type SimulatedTime } from './SimulatedTime';
import type { Socket } from './sockets';

/** The connections of a device: to the service, to the signalling of the SFU, and for media. */
export type Link = 'service' | 'sfu' | 'media';

/** The network of a device, which can be interrupted or slow. */
export class Network {
  readonly sockets = new Set<Socket>();
  /** Pending while a socket connects. The next one waits, because Chromium opens one WebSocket to a server at a time. */
  connecting: Promise<unknown> = Promise.resolve();
  /** The time of the device, which also receives the events from the network. */
  readonly device: DeviceTime;
  readonly #interruptedUntil: Record<Link, number> = { service: 0, sfu: 0, media: 0 };
  /** The additional delay of each link, and until when it lasts. */
  readonly #slow: Record<Link, { until: number; by: number }> = {
    service: { until: 0, by: 0 },
    sfu: { until: 0, by: 0 },
    media: { until: 0, by: 0 },
  };
  /** Functions that end the current faults. */
  readonly #ends = new Set<() => void>();
  /** Called for each push message. Each call of `deliver` delivers it once. */
  push = (_message: PushMessage, deliver: () => void, _socket: Socket) => deliver();

  constructor(
    readonly time: SimulatedTime,
    readonly random: SeededRandom,
  ) {
    this.device = new DeviceTime(time);
  }

  isInterrupted = (part: Link) => this.#interruptedUntil[part] > this.time.elapsed();

  /** Waits until a fault of this duration is over, or until `restore` ends it. */
  waitForEnd(ms: number): Promise<void> {
    return new Promise((over) => {
      this.#ends.add(over);
      void this.time.sleep(ms).then(() => this.#ends.delete(over) && over());
    });
  }

  /**
   * Interrupts some links for `ms`. With `breaks`, their connections are closed then, and waiting messages get lost.
   */
  async interrupt(parts: readonly Link[], ms: number, breaks: boolean) {
    const backAt = this.time.elapsed() + ms;
    for (const part of parts) this.#interruptedUntil[part] = Math.max(this.#interruptedUntil[part], backAt);
    await this.waitForEnd(ms);
    if (breaks) for (const socket of this.sockets) if (parts.includes(socket.part)) socket.break();
  }

  /** Delays everything on some links by `by` ms for `ms`. */
  slow(parts: readonly Link[], ms: number, by: number) {
    for (const part of parts) this.#slow[part] = { until: this.time.elapsed() + ms, by };
  }

  /** Returns the additional delay of a message that is sent now. It doesn't overtake slower ones. */
  delay(part: Link) {
    const { until, by } = this.#slow[part];
    return Math.max(0, Math.min(by, until + by - this.time.elapsed()));
  }

  /** Ends all faults. */
  restore() {
    Object.assign(this.#interruptedUntil, { service: 0, sfu: 0, media: 0 });
    for (const slow of Object.values(this.#slow)) slow.until = Math.min(slow.until, this.time.elapsed());
    for (const end of this.#ends) end();
    this.#ends.clear();
  }

  /** Returns a function that delivers messages in order. During an outage, they wait until it is over. */
  orderedChannel(part: Link) {
    const { time, random } = this;
    let last = Promise.resolve();
    return (deliver: () => void) => {
      const due = time.elapsed() + this.delay(part) + 10 + 20 * random.next();
      last = last.then(async () => {
        if (due > time.elapsed()) await time.sleep(due - time.elapsed());
        while (this.isInterrupted(part)) await time.sleep(100 + 1000 * random.next());
        deliver();
      });
    };
  }
}
