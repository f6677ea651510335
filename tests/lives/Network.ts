import type { PushMessage } from '../../service/World';
import type { Dice } from './Dice';
import type { Socket } from './sockets';
import type { WorldTime } from './WorldTime';

/** The ways from a device to the service, to the SFU, and that of the media. */
export type Part = 'service' | 'sfu' | 'media';

/** What one device has between it and the service. */
export class Network {
  readonly sockets = new Set<Socket>();
  readonly #backAt: Record<Part, number> = { service: 0, sfu: 0, media: 0 };
  /** What becomes of a push: `deliver` passes it on, as often as it is called. */
  push = (_message: PushMessage, deliver: () => void, _socket: Socket) => deliver();

  constructor(
    readonly time: WorldTime,
    readonly dice: Dice,
  ) {}

  isAway = (part: Part) => this.#backAt[part] > this.time.elapsed();

  /** Carries nothing for `ms`. `breaks`: the connections of before turn out to be broken then, with all that waited. */
  async cut(parts: readonly Part[], ms: number, breaks: boolean) {
    const backAt = this.time.elapsed() + ms;
    for (const part of parts) this.#backAt[part] = Math.max(this.#backAt[part], backAt);
    await this.time.sleep(ms);
    if (breaks) for (const socket of this.sockets) if (parts.includes(socket.part)) socket.break();
  }

  mend() {
    Object.assign(this.#backAt, { service: 0, sfu: 0, media: 0 });
  }

  /** Things go this way in their order; what an outage holds up arrives some time after it. */
  way(part: Part) {
    const { time, dice } = this;
    let last = Promise.resolve();
    return (deliver: () => void) => {
      const due = time.elapsed() + 10 + 20 * dice.next();
      last = last.then(async () => {
        if (due > time.elapsed()) await time.sleep(due - time.elapsed());
        while (this.isAway(part)) await time.sleep(100 + 1000 * dice.next());
        deliver();
      });
    };
  }
}
