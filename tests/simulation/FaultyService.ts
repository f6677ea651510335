import { EventEmitter } from 'node:events';
import type { Server } from 'node:http';
import type { Dependencies } from '../../service/dependencies';
import { MeetingServer } from '../../service/MeetingServer';
import { createRouter } from '../../service/router';
import { routes } from '../../service/routes';
import type { PushMessage } from '../../service/Store';
import type { Network } from './Network';
import { Relay } from './Relay';
import { SeededRandom } from './SeededRandom';
import type { SimulatedTime } from './SimulatedTime';
import type { SimulationLog } from './SimulationLog';
import { type Socket, SocketServer } from './sockets';
import { neverHappened } from './WeightedTable';

/** How often out of a hundred a request goes wrong in each way. Lists may also be old, or lack somebody. */
const REQUESTS = { busy: 10, broken: 7, late: 7, lost: 8 };
const READS = { ...REQUESTS, old: 5 };
const LISTS = { ...READS, lacks: 4 };
/** The same of a push to one user. */
const PUSHES = { lost: 5, twice: 5, late: 3, breaks: 2 };
/** Messages that move a user to another room are sent rarely, so they are lost more often. */
const MOVES = { ...PUSHES, lost: 50 };
type ResponseFault = keyof typeof LISTS;
for (const mood of Object.keys(LISTS)) neverHappened.add(`request ${mood}`);
for (const mood of Object.keys(PUSHES)) neverHappened.add(`push ${mood}`);

const MINUTE = 60_000;
/** How old an answer may be. */
const STALE = 15_000;
/** One promise for all would keep in memory who waits for it. */
const never = () => new Promise<never>(() => {});

interface Answer {
  status: number;
  body: string;
}
const busy = { status: 200, body: '{"result":500,"msg":"系统繁忙"}' };

/** The local service without sockets and media, and with moods. */
export class FaultyService {
  readonly httpServer = Object.assign(new EventEmitter(), { address: () => ({ port: 1 }) });
  readonly relay: Relay;
  readonly server: MeetingServer;
  faultSources = { requests: false, pushes: false };
  /** Until when it answers nobody. */
  silentUntil = 0;
  /** What the service tells somebody, whether or not it arrives. */
  onPush = (_session: string, _message: PushMessage) => {};
  /** When the latest recording of each room has begun. */
  readonly recordedSince = new Map<string, number>();
  readonly #app;
  readonly #answers = new Map<string, { at: number; answer: Answer }>();
  #lackedAt = -MINUTE;

  constructor(
    private readonly seed: number,
    private readonly time: SimulatedTime,
    private readonly log: SimulationLog,
    sfu: Pick<Dependencies, 'peerTimeoutMs' | 'variants'>,
  ) {
    this.relay = new Relay(new SeededRandom(seed, 'relay'));
    const means = { ...sfu, WebSocketServer: SocketServer, startRelay: this.relay.start };
    this.server = new MeetingServer(
      this.httpServer as unknown as Server,
      () => {},
      means as unknown as Dependencies,
    );
    this.server.url = 'http://localhost';
    this.#app = createRouter(this.server, routes);
    const { push } = this.server;
    const send = push.send.bind(push);
    push.send = (sessions, message) => {
      if (message.event === 'conf.cloud_recording_started')
        this.recordedSince.set(message.uuid!, time.elapsed());
      for (const session of sessions) this.onPush(session, message);
      send(sessions, message);
    };
  }

  endFaults() {
    this.faultSources = { requests: false, pushes: false };
    this.silentUntil = 0;
    this.server.sfu.failures = [];
  }

  /** In place of the browser's `fetch`. */
  fetchOf =
    (user: string, network: Network) =>
    async (url: string, init: RequestInit = {}) => {
      const { signal, ...request } = init;
      const cut = new Promise<never>((_, fail) =>
        signal?.addEventListener('abort', () => fail(new Error('aborted'))),
      );
      cut.catch(() => {});
      const answering = this.#answer(user, network, url, request, () => signal?.aborted === true);
      answering.catch(() => {});
      const { status, body } = await Promise.race([answering, cut]);
      return {
        ok: status < 400,
        status,
        headers: new Headers(),
        body: null,
        text: async () => body,
        json: async () => JSON.parse(body),
      };
    };

  async #answer(
    user: string,
    network: Network,
    url: string,
    request: RequestInit,
    isGivenUp: () => boolean,
  ): Promise<Answer> {
    const { time } = this;
    const { method = 'GET' } = request;
    const { pathname } = new URL(url);
    const what = pathname.replace(/\/[0-9a-f-]{36}/g, '').replace(/^\/.*?\/v1\//, '');
    const name = this.log.uniqueName(`${user} ${method} ${what}`);
    const random = new SeededRandom(this.seed, name);
    const pause = () => time.sleep(network.delay('service') + 10 + random.below(40));
    const isApi = /^\/(cc|zc)\//.test(pathname);

    await pause();
    if (network.isAway('service')) {
      await time.sleep(random.below(2000));
      throw new Error('no network');
    }
    if (isApi && this.silentUntil > time.elapsed()) return never();
    const mood = isApi ? this.#pickFault(name, random, method, pathname) : undefined;
    if (mood === 'busy') return busy;
    if (mood === 'broken') return { status: 503, body: '{}' };
    const late = mood === 'late' ? 1000 + random.below(34_000) : 0;
    if (late && random.below(2)) await time.sleep(Math.min(late, 3000));
    // what its sender has given up may be done all the same
    if (isGivenUp() && random.below(2)) return never();
    const answer = await this.#ask(url, request);
    await time.sleep(late);
    await pause();
    if (network.isAway('service') || (mood === 'lost' && random.below(2))) throw new Error('line cut');
    if (mood === 'lost') return never();
    return this.#staleAnswer(
      mood,
      `${user} ${url}`,
      new Headers(request.headers).get('userid') ?? '',
      answer,
    );
  }

  #pickFault(name: string, random: SeededRandom, method: string, path: string): ResponseFault | undefined {
    if (!this.faultSources.requests) return undefined;
    const isList = path.endsWith('/participants');
    const mood = random.pickWeighted<ResponseFault>(method !== 'GET' ? REQUESTS : isList ? LISTS : READS);
    if (!mood || !this.log.isIncluded(name)) return undefined;
    this.log.write(`  ${name}: ${mood}`);
    neverHappened.delete(`request ${mood}`);
    return mood;
  }

  #ask = (url: string, request: RequestInit) =>
    this.time.during(async () => {
      const reply = await this.#app.fetch(new Request(url, request));
      return { status: reply.status, body: await reply.text() };
    });

  /** An answer that is out of date, or a list without the user. */
  #staleAnswer(mood: ResponseFault | undefined, key: string, who: string, answer: Answer): Answer {
    const now = this.time.elapsed();
    const old = this.#answers.get(key);
    if (mood === 'old' && old && now - old.at < STALE) return old.answer;
    // nobody keeps for later that a token is refused
    if (answer.status === 200) this.#answers.set(key, { at: now, answer });
    if (mood !== 'lacks' || now - this.#lackedAt < MINUTE) return answer;
    this.#lackedAt = now;
    const body = JSON.parse(answer.body);
    for (const one of body.data ?? []) one.memlist = one.memlist?.filter(({ userid = '' }) => userid !== who);
    return { ...answer, body: JSON.stringify(body) };
  }

  /** What becomes of a push on its way to somebody. */
  pushTo = (user: string) => (message: PushMessage, deliver: () => void, socket: Socket) => {
    if (!this.faultSources.pushes) return deliver();
    const name = this.log.uniqueName(`${user} push ${message.event}`);
    const random = new SeededRandom(this.seed, name);
    const mood = random.pickWeighted(message.event.startsWith('require.join') ? MOVES : PUSHES);
    if (!mood || !this.log.isIncluded(name)) return deliver();
    this.log.write(`  ${name}: ${mood}`);
    neverHappened.delete(`push ${mood}`);
    if (mood === 'lost') return;
    if (mood === 'breaks') return socket.break();
    if (mood === 'twice') deliver();
    void this.time.sleep(random.below(mood === 'late' ? 15_000 : 3000)).then(deliver);
  };
}
