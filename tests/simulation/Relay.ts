import type { RemoteRelay } from '../../service/sfu/relay';
import type { IceParameters } from '../../src/sfu/records/transport';
import type { SeededRandom } from './SeededRandom';

/** One transport at the SFU's end. */
export interface RelayTransport {
  credentials: IceParameters[];
  /** The far side's certificate is known. */
  isConnected: boolean;
}
interface Stream {
  id: string;
  transport: RelayTransport;
  ssrc: number;
  paused: boolean;
}
interface Delivery {
  from: Stream;
  transport: RelayTransport;
  ssrc: number;
  isStarted: boolean;
}

const stats = { bitrate: 1, packetsLost: 0, packetCount: 1 };

/** The SFU's media relay without media: it knows who gets what from whom. */
export class Relay {
  readonly transports = new Map<string, RelayTransport>();
  readonly streams = new Map<string, Stream>();
  readonly deliveries = new Map<string, Delivery>();

  constructor(private readonly random: SeededRandom) {}

  /** In place of the thread on which media are relayed: calls arrive in their order, a moment later. */
  start = () => ({
    relay: new Proxy({} as RemoteRelay, {
      get:
        (_, name: string) =>
        async (...args: unknown[]) => {
          await null;
          return (this.#calls as Record<string, (...args: unknown[]) => unknown>)[name]?.(...args);
        },
    }),
    stop: async () => {},
  });

  /** Answers a browser's check: whoever uses new credentials gives up the old ones. */
  find(usernameFragment: string): RelayTransport | undefined {
    for (const way of this.transports.values()) {
      const used = way.credentials.findIndex((one) => one.usernameFragment === usernameFragment);
      if (used < 0) continue;
      way.credentials.length = used + 1;
      return way.isConnected ? way : undefined;
    }
    return undefined;
  }

  #credentials(): IceParameters {
    return { usernameFragment: this.random.next().toString(36).slice(2), password: 'x', iceLite: true };
  }

  readonly #calls = {
    openTransport: (id: string) => {
      const way = { credentials: [this.#credentials()], isConnected: false };
      this.transports.set(id, way);
      const candidate = {
        foundation: '1',
        priority: 1,
        type: 'host',
        protocol: 'udp',
        ip: '127.0.0.1',
        port: 1,
      };
      const dtlsParameters = { role: 'auto', fingerprints: [{ algorithm: 'sha-256', value: 'AA' }] };
      return { id, iceParameters: way.credentials[0], iceCandidates: [candidate], dtlsParameters };
    },
    connectTransport: (id: string) => {
      const way = this.transports.get(id);
      if (way) way.isConnected = true;
    },
    restartIce: (id: string) => {
      const way = this.transports.get(id);
      way?.credentials.unshift(this.#credentials());
      return way?.credentials[0];
    },
    closeTransport: (id: string) => this.transports.delete(id),
    produce: (id: string, transportId: string, { ssrc }: { ssrc: number }) => {
      const way = this.transports.get(transportId);
      if (way) this.streams.set(id, { id, transport: way, ssrc, paused: false });
    },
    setPaused: (id: string, paused: boolean) => {
      const stream = this.streams.get(id);
      if (stream) stream.paused = paused;
    },
    closeProducer: (id: string) => this.streams.delete(id),
    consume: (id: string, producerId: string, transportId: string, { ssrc }: { ssrc: number }) => {
      const [from, way] = [this.streams.get(producerId), this.transports.get(transportId)];
      if (from && way) this.deliveries.set(id, { from, transport: way, ssrc, isStarted: false });
    },
    startConsumer: (id: string) => {
      const delivery = this.deliveries.get(id);
      if (delivery) delivery.isStarted = true;
    },
    closeConsumer: (id: string) => this.deliveries.delete(id),
    producerStats: () => ({ type: 'inbound-rtp', ...stats }),
    consumerStats: () => ({ type: 'outbound-rtp', ...stats }),
  };
}
