import { setMaxListeners } from 'node:events';
import { addCrowd } from '../../service/crowd';
import { requireMeeting } from '../../service/rooms';
import { GroupMode } from '../../src/api/records/meeting';
import { clock } from '../../src/core/clock';
import { bundle, load } from '../simulation/bundle';
import { FaultyService } from '../simulation/FaultyService';
import { SeededRandom } from '../simulation/SeededRandom';
import { SimulatedTime } from '../simulation/SimulatedTime';
import { SimulatedUser } from '../simulation/SimulatedUser';
import { SimulationLog } from '../simulation/SimulationLog';
import type { Figure } from './run';

const MEMBER_COUNT = 1000;
/**
 * Only these members have a client. Instead of the requests of 1,000 clients in one minute, the benchmark counts those
 * of 50 clients in 20 minutes.
 */
const CLIENT_COUNT = 50;
const MINUTE = 60_000;
const ACTION_INTERVAL_MS = 6000;
const GROUP_COUNT = 10;
/** When groups end, members stay there for about this time, and then return to the main meeting. */
const GROUP_END_NOTICE_MS = 50_000;

/** A meeting in simulated time that counts the requests of its clients. */
class CountedMeeting {
  readonly time = new SimulatedTime();
  readonly service: FaultyService;
  readonly users: SimulatedUser[];
  readonly random = new SeededRandom('requests');
  #requests: { at: number; kind: string }[] = [];

  constructor(open: ReturnType<typeof load>) {
    const { time } = this;
    const log = new SimulationLog(time, new Set());
    this.service = new FaultyService(1, time, log, { peerTimeoutMs: 120_000, variants: new Set() });
    const { fetchOf, httpServer } = this.service;
    const count = (kind: string) => void this.#requests.push({ at: time.elapsed(), kind });
    this.service.fetchOf =
      (...who) =>
      (url, init) => {
        const path = new URL(url).pathname.replace(/\/[0-9a-f-]{36}/g, '').replace(/^\/.*?\/v1\//, '');
        count(`${init?.method ?? 'GET'} ${path}`);
        return fetchOf(...who)(url, init);
      };
    httpServer.on('upgrade', ({ url }) =>
      count(url.startsWith('/sfu/') ? 'connection to the SFU' : 'push connection'),
    );
    const world = { seed: 1, time, log, service: this.service, open };
    this.users = Array.from(
      { length: CLIENT_COUNT },
      (_, at) => new SimulatedUser(world, 1 + (at % 12), `${at}`),
    );
  }

  async begin() {
    for (const user of this.users) {
      void user.signIn().then(() => user.join('', []));
      await this.time.advance(1000);
    }
  }

  /** Adds members without clients, because random delays depend on the number of members. */
  fill() {
    const { server } = this.service;
    const others = { people: MEMBER_COUNT - CLIENT_COUNT, cameras: 0, waiting: 0, still: true };
    addCrowd(server, requireMeeting(server.store, '10000001'), others);
  }

  get host() {
    return this.users.find(({ meeting }) => meeting?.selfMember.isHost)!.meeting!;
  }

  /** Returns the requests of 1,000 clients in the minute after an event. More repetitions give a more exact result. */
  async measure(name: string, trigger: () => unknown, times = 1): Promise<Figure> {
    const kinds = new Map<string, number>();
    const seconds = new Map<number, number>();
    const add = <Key>(counts: Map<Key, number>, key: Key) =>
      counts.set(key, (counts.get(key) ?? 0) + MEMBER_COUNT / CLIENT_COUNT / times);
    for (let time = 0; time < times; time++) {
      this.#requests = [];
      const start = this.time.elapsed();
      trigger();
      await this.time.advance(MINUTE);
      for (const { at, kind } of this.#requests) {
        add(kinds, kind);
        add(seconds, Math.floor((at - start) / 1000));
      }
    }
    const sorted = [...kinds].sort(([, one], [, other]) => other - one);
    const all = sorted.reduce((sum, [, count]) => sum + count, 0);
    const parts = sorted.map(([kind, count]) => `${Math.round(count)} ${kind}`).join(', ');
    const worst = Math.max(...seconds.values());
    return { name, value: `${Math.round(all)}, ${Math.round(worst)} in the worst second (${parts})` };
  }

  /** Simulates a busy minute: members raise hands, chat, leave and join. */
  async act() {
    const { time, users, random } = this;
    for (const end = time.elapsed() + MINUTE; time.elapsed() < end; await time.sleep(ACTION_INTERVAL_MS)) {
      const user = random.pick(users.filter(({ isInMeeting }) => isInMeeting));
      const { operations, selfMember, chat } = user.meeting!;
      if (random.below(3) === 0) void operations.memberHandleUp(!selfMember.isHandUp, '');
      else if (random.below(2)) void chat.sendChatMessage('hello', 1);
      else if (!selfMember.isHost) {
        user.leave();
        void time.sleep(ACTION_INTERVAL_MS).then(() => user.join('', []));
      }
    }
  }

  /** Opens breakout groups. Each member joins theirs within 22 s. */
  openGroups() {
    const { time, users, random, host } = this;
    void host.groups.createMeetingGroup(GROUP_COUNT, GroupMode.automatic, true);
    for (const { meeting } of users)
      void time.sleep(2000 + 20_000 * random.next()).then(() => {
        const group = meeting!.groups.isNeedShowJoinGroupDiscussion.peek();
        if (group) void meeting!.groups.joinGroup(group);
      });
  }

  closePushConnections() {
    for (const { device } of this.users)
      for (const socket of device.network.sockets) if (socket.part === 'service') socket.break();
  }
}

/** Counts the requests that the clients of a meeting of 1,000 members send per minute. */
export async function bench(): Promise<Figure[]> {
  setMaxListeners(0);
  const meeting = new CountedMeeting(load(await bundle()));
  const { time, service } = meeting;
  await meeting.begin();
  await time.advance(MINUTE);
  const repetitions = MEMBER_COUNT / CLIENT_COUNT;
  const figures = [
    await meeting.measure('in a quiet minute', () => {}, repetitions),
    await meeting.measure('in a busy minute', () => meeting.act(), repetitions),
  ];
  meeting.fill();
  figures.push(
    await meeting.measure('while the service does not respond for 20 s', () => {
      service.silentUntil = time.elapsed() + 20_000;
    }),
    await meeting.measure('after the push server has restarted', () => meeting.closePushConnections()),
    await meeting.measure('after the SFU has restarted', () => service.server.sfu.restart()),
    await meeting.measure('when groups begin', () => meeting.openGroups()),
    await meeting.measure('in groups', () => {}, repetitions),
  );
  void meeting.host.groups.endMeetingGroup();
  await time.advance(GROUP_END_NOTICE_MS);
  figures.push(await meeting.measure('when the groups end', () => {}));
  clock.use();
  return figures;
}
