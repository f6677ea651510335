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

/** The faults of requests, with their probability in percent. */
const REQUEST_FAULTS = { busy: 10, broken: 7, late: 7, lost: 8 };
const GET_FAULTS = { ...REQUEST_FAULTS, stale: 5 };
const MEMBER_LIST_FAULTS = { ...GET_FAULTS, incomplete: 4 };
/** The faults of push messages to one user. */
const PUSH_FAULTS = { lost: 5, duplicate: 5, late: 3, breaks: 2 };
/** Messages that move a user to another room are rare, so they have to get lost more often. */
const MOVE_FAULTS = { ...PUSH_FAULTS, lost: 50 };
type ResponseFault = keyof typeof MEMBER_LIST_FAULTS;
for (const fault of Object.keys(MEMBER_LIST_FAULTS)) neverHappened.add(`request ${fault}`);
for (const fault of Object.keys(PUSH_FAULTS)) neverHappened.add(`push ${fault}`);

/** The shortest time between two member lists that lack the user. */
const INCOMPLETE_INTERVAL_MS = 60_000;
const MAX_STALENESS_MS = 15_000;
/** Each call returns a new promise, because a shared one would keep everything in memory that waits for it. */
const never = () => new Promise<never>(() => {});

interface ServiceResponse {
  status: number;
  body: string;
}
const BUSY_RESPONSE = { status: 200, body: '{"result":500,"msg":"系统繁忙"}' };

/** The local service with simulated connections, whose requests and push messages can fail. */
export class FaultyService {
  readonly httpServer = Object.assign(new EventEmitter(), { address: () => ({ port: 1 }) });
  readonly relay: Relay;
  readonly server: MeetingServer;
  faultSources = { requests: false, pushes: false };
  /** Until when the service responds to no request. */
  silentUntil = 0;
  /** Called for each push message, also if it gets lost. */
  onPush = (_session: string, _message: PushMessage) => {};
  /** When the latest recording of each room started. */
  readonly recordedSince = new Map<string, number>();
  readonly #app;
  readonly #previousResponses = new Map<string, { at: number; response: ServiceResponse }>();
  #incompleteAt = -INCOMPLETE_INTERVAL_MS;

  constructor(
    private readonly seed: number,
    private readonly time: SimulatedTime,
    private readonly log: SimulationLog,
    sfu: Pick<Dependencies, 'peerTimeoutMs' | 'variants'>,
  ) {
    this.relay = new Relay(new SeededRandom(seed, 'relay'));
    const dependencies = { ...sfu, WebSocketServer: SocketServer, startRelay: this.relay.start };
    this.server = new MeetingServer(
      this.httpServer as unknown as Server,
      () => {},
      dependencies as unknown as Dependencies,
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

  /** Returns a replacement for the browser's `fetch`. */
  fetchOf =
    (user: string, network: Network) =>
    async (url: string, init: RequestInit = {}) => {
      const { signal, ...request } = init;
      const aborted = new Promise<never>((_, fail) =>
        signal?.addEventListener('abort', () => fail(new Error('aborted'))),
      );
      aborted.catch(() => {});
      const responding = this.#respond(user, network, url, request, () => signal?.aborted === true);
      responding.catch(() => {});
      const { status, body } = await Promise.race([responding, aborted]);
      return {
        ok: status < 400,
        status,
        headers: new Headers(),
        body: null,
        text: async () => body,
        json: async () => JSON.parse(body),
      };
    };

  async #respond(
    user: string,
    network: Network,
    url: string,
    request: RequestInit,
    isAborted: () => boolean,
  ): Promise<ServiceResponse> {
    const { time } = this;
    const { method = 'GET' } = request;
    const { pathname } = new URL(url);
    const what = pathname.replace(/\/[0-9a-f-]{36}/g, '').replace(/^\/.*?\/v1\//, '');
    const name = this.log.uniqueName(`${user} ${method} ${what}`);
    const random = new SeededRandom(this.seed, name);
    const pause = () => time.sleep(network.delay('service') + 10 + random.below(40));
    const isApi = /^\/(cc|zc)\//.test(pathname);

    await pause();
    if (network.isInterrupted('service')) {
      await time.sleep(random.below(2000));
      throw new Error('no network');
    }
    if (isApi && this.silentUntil > time.elapsed()) return never();
    const fault = isApi ? this.#pickFault(name, random, method, pathname) : undefined;
    if (fault === 'busy') return BUSY_RESPONSE;
    if (fault === 'broken') return { status: 503, body: '{}' };
    const late = fault === 'late' ? 1000 + random.below(34_000) : 0;
    if (late && random.below(2)) await time.sleep(Math.min(late, 3000));
    // the service may still handle a request that the client has aborted
    if (isAborted() && random.below(2)) return never();
    const response = await this.#forward(url, request);
    await time.sleep(late);
    await pause();
    if (network.isInterrupted('service') || (fault === 'lost' && random.below(2)))
      throw new Error('connection lost');
    if (fault === 'lost') return never();
    return this.#applyListFault(
      fault,
      `${user} ${url}`,
      new Headers(request.headers).get('userid') ?? '',
      response,
    );
  }

  #pickFault(name: string, random: SeededRandom, method: string, path: string): ResponseFault | undefined {
    if (!this.faultSources.requests) return undefined;
    const isList = path.endsWith('/participants');
    const fault = random.pickWeighted<ResponseFault>(
      method !== 'GET' ? REQUEST_FAULTS : isList ? MEMBER_LIST_FAULTS : GET_FAULTS,
    );
    if (!fault || !this.log.isIncluded(name)) return undefined;
    this.log.write(`  ${name}: ${fault}`);
    neverHappened.delete(`request ${fault}`);
    return fault;
  }

  #forward = (url: string, request: RequestInit) =>
    this.time.during(async () => {
      const reply = await this.#app.fetch(new Request(url, request));
      return { status: reply.status, body: await reply.text() };
    });

  /** Returns an earlier response instead, or a member list without the user, if that is the fault. */
  #applyListFault(
    fault: ResponseFault | undefined,
    key: string,
    who: string,
    response: ServiceResponse,
  ): ServiceResponse {
    const now = this.time.elapsed();
    const old = this.#previousResponses.get(key);
    if (fault === 'stale' && old && now - old.at < MAX_STALENESS_MS) return old.response;
    // an error is never returned again later
    if (response.body.startsWith('{"result":0')) this.#previousResponses.set(key, { at: now, response });
    if (fault !== 'incomplete' || now - this.#incompleteAt < INCOMPLETE_INTERVAL_MS) return response;
    this.#incompleteAt = now;
    const body = JSON.parse(response.body);
    for (const one of body.data ?? []) one.memlist = one.memlist?.filter(({ userid = '' }) => userid !== who);
    return { ...response, body: JSON.stringify(body) };
  }

  /** Returns a function that delivers push messages to a user, or lets them get lost, for example. */
  pushTo = (user: string) => (message: PushMessage, deliver: () => void, socket: Socket) => {
    if (!this.faultSources.pushes) return deliver();
    const name = this.log.uniqueName(`${user} push ${message.event}`);
    const random = new SeededRandom(this.seed, name);
    const fault = random.pickWeighted(message.event.startsWith('require.join') ? MOVE_FAULTS : PUSH_FAULTS);
    if (!fault || !this.log.isIncluded(name)) return deliver();
    this.log.write(`  ${name}: ${fault}`);
    neverHappened.delete(`push ${fault}`);
    if (fault === 'lost') return;
    if (fault === 'breaks') return socket.break();
    if (fault === 'duplicate') deliver();
    void this.time.sleep(random.below(fault === 'late' ? 15_000 : 3000)).then(deliver);
  };
}
