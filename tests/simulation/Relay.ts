import type { RemoteRelay } from '../../service/sfu/relay';
import type { IceParameters } from '../../src/sfu/records/transport';
import type { SeededRandom } from './SeededRandom';

/** A transport of the relay. */
export interface RelayTransport {
  credentials: IceParameters[];
  /** The client has sent its DTLS parameters. */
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
  /** Media has been forwarded, perhaps only earlier. */
  hasForwarded: boolean;
}

const stats = { bitrate: 1, packetsLost: 0, packetCount: 1 };

/** Simulates the media relay of the SFU without media. It knows which streams are forwarded to whom. */
export class Relay {
  readonly transports = new Map<string, RelayTransport>();
  readonly streams = new Map<string, Stream>();
  readonly deliveries = new Map<string, Delivery>();

  constructor(private readonly random: SeededRandom) {}

  /** Replaces the worker thread of the relay. Calls arrive in order and asynchronously. */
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

  /** Returns the connected transport with these ICE credentials. Their use ends the older ones. */
  find(usernameFragment: string): RelayTransport | undefined {
    for (const transport of this.transports.values()) {
      const used = transport.credentials.findIndex((one) => one.usernameFragment === usernameFragment);
      if (used < 0) continue;
      transport.credentials.length = used + 1;
      return transport.isConnected ? transport : undefined;
    }
    return undefined;
  }

  /** Returns the browser's statistics of a stream that it receives with these ICE credentials. */
  receivedStats(usernameFragment: string, ssrc: number) {
    const transport = this.find(usernameFragment);
    const delivery = [...this.deliveries.values()].find(
      (one) => one.transport === transport && one.ssrc === ssrc,
    );
    return new Map([
      ['stream', { type: 'inbound-rtp', bytesReceived: Number(delivery?.hasForwarded ?? false) }],
    ]);
  }

  #forward() {
    for (const delivery of this.deliveries.values())
      delivery.hasForwarded ||= delivery.isStarted && !delivery.from.paused;
  }

  #credentials(): IceParameters {
    return { usernameFragment: this.random.next().toString(36).slice(2), password: 'x', iceLite: true };
  }

  readonly #calls = {
    openTransport: (id: string) => {
      const transport = { credentials: [this.#credentials()], isConnected: false };
      this.transports.set(id, transport);
      const candidate = {
        foundation: '1',
        priority: 1,
        type: 'host',
        protocol: 'udp',
        ip: '127.0.0.1',
        port: 1,
      };
      const dtlsParameters = { role: 'auto', fingerprints: [{ algorithm: 'sha-256', value: 'AA' }] };
      return { id, iceParameters: transport.credentials[0], iceCandidates: [candidate], dtlsParameters };
    },
    connectTransport: (id: string) => {
      const transport = this.transports.get(id);
      if (transport) transport.isConnected = true;
    },
    restartIce: (id: string) => {
      const transport = this.transports.get(id);
      transport?.credentials.unshift(this.#credentials());
      return transport?.credentials[0];
    },
    closeTransport: (id: string) => this.transports.delete(id),
    produce: (id: string, transportId: string, { ssrc }: { ssrc: number }) => {
      const transport = this.transports.get(transportId);
      if (transport) this.streams.set(id, { id, transport, ssrc, paused: false });
    },
    setPaused: (id: string, paused: boolean) => {
      const stream = this.streams.get(id);
      if (stream) stream.paused = paused;
      this.#forward();
    },
    closeProducer: (id: string) => this.streams.delete(id),
    consume: (id: string, producerId: string, transportId: string, { ssrc }: { ssrc: number }) => {
      const [from, transport] = [this.streams.get(producerId), this.transports.get(transportId)];
      if (from && transport)
        this.deliveries.set(id, { from, transport, ssrc, isStarted: false, hasForwarded: false });
    },
    startConsumer: (id: string) => {
      const delivery = this.deliveries.get(id);
      if (delivery) delivery.isStarted = true;
      this.#forward();
    },
    closeConsumer: (id: string) => this.deliveries.delete(id),
    producerStats: () => ({ type: 'inbound-rtp', ...stats }),
    consumerStats: () => ({ type: 'outbound-rtp', ...stats }),
  };
}
