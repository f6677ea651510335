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

const PEOPLE = 1000;
/** So many are simulated. What they ask in 20 minutes, laid over one another, is what all ask in one. */
const SIMULATED = 50;
const MINUTE = 60_000;
const PACE = 6000;
const GROUPS = 10;
/** Whoever sits in a group that is over is taken back a little later than this. */
const NOTICE = 50_000;

/** A meeting on virtual time that counts what its applications ask of the service. */
class CountedMeeting {
  readonly time = new SimulatedTime();
  readonly service: FaultyService;
  readonly users: SimulatedUser[];
  readonly random = new SeededRandom('requests');
  #asked: { at: number; kind: string }[] = [];

  constructor(open: ReturnType<typeof load>) {
    const { time } = this;
    const log = new SimulationLog(time, new Set());
    this.service = new FaultyService(1, time, log, { peerTimeoutMs: 120_000, variants: new Set() });
    const { fetchOf, httpServer } = this.service;
    const count = (kind: string) => void this.#asked.push({ at: time.elapsed(), kind });
    this.service.fetchOf =
      (...who) =>
      (url, init) => {
        const path = new URL(url).pathname.replace(/\/[0-9a-f-]{36}/g, '').replace(/^\/.*?\/v1\//, '');
        count(`${init?.method ?? 'GET'} ${path}`);
        return fetchOf(...who)(url, init);
      };
    httpServer.on('upgrade', ({ url }) => count(url.startsWith('/sfu/') ? 'line to the SFU' : 'push line'));
    const world = { seed: 1, time, log, service: this.service, open };
    this.users = Array.from(
      { length: SIMULATED },
      (_, at) => new SimulatedUser(world, 1 + (at % 12), `${at}`),
    );
  }

  async begin() {
    for (const user of this.users) {
      void user.signIn().then(() => user.join('', []));
      await this.time.advance(1000);
    }
  }

  /** When somebody asks depends on how many are there. */
  fill() {
    const { server } = this.service;
    const others = { people: PEOPLE - SIMULATED, cameras: 0, waiting: 0, still: true };
    addCrowd(server, requireMeeting(server.store, '10000001'), others);
  }

  get host() {
    return this.users.find(({ meeting }) => meeting?.selfMember.isHost)!.meeting!;
  }

  /** What a thousand ask within a minute of what happens, the more exactly the more often that is tried. */
  async measure(name: string, happens: () => unknown, times = 1): Promise<Figure> {
    const kinds = new Map<string, number>();
    const seconds = new Map<number, number>();
    const add = <Key>(counts: Map<Key, number>, key: Key) =>
      counts.set(key, (counts.get(key) ?? 0) + PEOPLE / SIMULATED / times);
    for (let time = 0; time < times; time++) {
      this.#asked = [];
      const start = this.time.elapsed();
      happens();
      await this.time.advance(MINUTE);
      for (const { at, kind } of this.#asked) {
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

  /** People raise hands, write, go and come. */
  async live() {
    const { time, users, random } = this;
    for (const end = time.elapsed() + MINUTE; time.elapsed() < end; await time.sleep(PACE)) {
      const user = random.pick(users.filter(({ isInMeeting }) => isInMeeting));
      const { operations, selfMember, chat } = user.meeting!;
      if (random.below(3) === 0) void operations.memberHandleUp(!selfMember.isHandUp, '');
      else if (random.below(2)) void chat.sendChatMessage('hello', 1);
      else if (!selfMember.isHost) {
        user.leave();
        void time.sleep(PACE).then(() => user.join('', []));
      }
    }
  }

  /** Everybody goes to their group as soon as they have read of it. */
  discuss() {
    const { time, users, random, host } = this;
    void host.groups.createMeetingGroup(GROUPS, GroupMode.automatic, true);
    for (const { meeting } of users)
      void time.sleep(2000 + 20_000 * random.next()).then(() => {
        const group = meeting!.groups.isNeedShowJoinGroupDiscussion.peek();
        if (group) void meeting!.groups.joinGroup(group);
      });
  }

  loseLines() {
    for (const { device } of this.users)
      for (const socket of device.network.sockets) if (socket.part === 'service') socket.break();
  }
}

/** What the applications of a meeting of 1,000 ask of the service in a minute. */
export async function bench(): Promise<Figure[]> {
  setMaxListeners(0);
  const meeting = new CountedMeeting(load(await bundle()));
  const { time, service } = meeting;
  await meeting.begin();
  await time.advance(MINUTE);
  const all = PEOPLE / SIMULATED;
  const figures = [
    await meeting.measure('in a quiet minute', () => {}, all),
    await meeting.measure('in a busy minute', () => meeting.live(), all),
  ];
  meeting.fill();
  figures.push(
    await meeting.measure('while the service answers nobody for 20 s', () => {
      service.silentUntil = time.elapsed() + 20_000;
    }),
    await meeting.measure('after the push server has restarted', () => meeting.loseLines()),
    await meeting.measure('after the SFU has restarted', () => service.server.sfu.restart()),
    await meeting.measure('when groups begin', () => meeting.discuss()),
    await meeting.measure('in groups', () => {}, all),
  );
  void meeting.host.groups.endMeetingGroup();
  await time.advance(NOTICE);
  figures.push(await meeting.measure('when all are taken back from their groups', () => {}));
  clock.use();
  return figures;
}
