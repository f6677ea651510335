import { changeSettings } from '../../service/attendance';
import { signToken } from '../../service/tokens';
import { type Variant, variantDescriptions } from '../../service/variants';
import { GroupMode } from '../../src/api/records/meeting';
import { runAction } from './actions';
import { FaultyService } from './FaultyService';
import { type FaultSources, injectFault } from './faults';
import { findChatErrors, findErrors, findLeaks } from './finalChecks';
import { startLiveChecks } from './liveChecks';
import { SeededRandom, seedGlobalRandom } from './SeededRandom';
import { SimulatedTime } from './SimulatedTime';
import { SimulatedUser } from './SimulatedUser';
import { SAMPLE_MEETING, type Simulation } from './Simulation';
import { SimulationLog } from './SimulationLog';

// creates the key for the service's tokens before the first simulation replaces the random numbers
signToken({ user: 0, session: '' });

const FAULTY_PHASES_MS = [30_000, 60_000, 180_000];
/** Long enough for users who are called back from a group and don't return at once. */
const HEALTHY_PHASE_MS = 95_000;
/** An error that is gone after this time was only a change in progress. */
const SETTLE_MS = 2000;
const CHAT_TIMEOUT_MS = 10_000;
/** After this time, the service has removed every member whose leaving it didn't notice. */
const MEMBER_TIMEOUT_MS = 125_000;
/** How long the SFU keeps a member whose connection is lost. */
const PEER_TIMEOUTS_MS = [0, 5000, 60_000, 120_000];

export interface Options {
  /** Simulates no faults. */
  isCalm?: boolean;
  /** The names of actions, faults and variants that are left out. */
  excluded?: ReadonlySet<string>;
  /** The variants of the service, if the seed shouldn't choose them. */
  variants?: readonly Variant[];
  /** How long the phase with faults lasts, if the seed shouldn't choose it. */
  minutes?: number;
}

/**
 * Simulates a meeting: first with faults of devices, networks and servers, then without, so that all has to be correct
 * in the end. Returns the log, with the errors of the application.
 */
export async function simulate(seed: number, open: Simulation['open'], options: Options = {}) {
  seedGlobalRandom(seed);
  const meeting = new SimulatedMeeting(seed, open, options);
  await meeting.run();
  return meeting.log;
}

class SimulatedMeeting implements Simulation {
  readonly time = new SimulatedTime();
  readonly log: SimulationLog;
  readonly service: FaultyService;
  readonly instant;
  readonly #random: SeededRandom;
  readonly #users: SimulatedUser[] = [];
  readonly #faultSources: FaultSources;
  readonly #password: string;
  readonly #settings;

  constructor(
    readonly seed: number,
    readonly open: Simulation['open'],
    private readonly options: Options,
  ) {
    const { time } = this;
    const random = new SeededRandom(seed, 'simulation');
    this.#random = random;
    this.log = new SimulationLog(time, options.excluded ?? new Set());
    const peerTimeoutMs = random.pick(PEER_TIMEOUTS_MS);
    const variants = new Set(options.variants ?? this.#pickVariants());
    this.service = new FaultyService(seed, time, this.log, { peerTimeoutMs, variants });
    const isFaulty = () => random.below(2) === 0 && !options.isCalm;
    this.#faultSources = { requests: isFaulty(), pushes: isFaulty(), network: isFaulty(), sfu: isFaulty() };
    this.log.write(`the SFU keeps lost members for ${peerTimeoutMs / 1000} s`);
    for (const variant of variants) this.log.write(variantDescriptions[variant]);
    const faulty = Object.entries(this.#faultSources).flatMap(([name, is]) => (is ? name : []));
    this.log.write(`faults: ${faulty.join(', ') || 'none'}`);

    this.#password = random.below(5) ? '' : '2468';
    this.#settings = {
      is_allow_group_meeting: 1,
      is_allow_group_return: random.below(2),
      is_allow_group_select: random.below(2),
      is_allow_kickout_rejoin: 1,
      is_enable_waiting_room: Number(!random.below(4)),
    };
    this.instant = random.below(4) ? undefined : { confid: '60000001', settings: this.#settings };
  }

  /** In half of the simulations, the service has most of the variants, and otherwise none. */
  #pickVariants(): Variant[] {
    const random = new SeededRandom(this.seed, 'variants');
    const all = random.below(2) ? (Object.keys(variantDescriptions) as Variant[]) : [];
    return all.filter((variant) => !random.below(4) && this.log.isIncluded(variant));
  }

  async run() {
    await this.#signIn();
    const hasFaults = Object.values(this.#faultSources).includes(true);
    const stopLiveChecks = startLiveChecks(this, this.#users, hasFaults);
    await this.#join();
    await this.#runFaultyPhase();
    await this.#runHealthyPhase();
    await this.#checkChat();
    stopLiveChecks();
    for (const user of this.#users) user.leave();
    await this.time.advance(MEMBER_TIMEOUT_MS);
    for (const error of findLeaks(this.service, this.#users)) this.log.error(error);
  }

  async #signIn() {
    const numbers = Array.from({ length: 2 + this.#random.below(4) }, (_, index) => 1 + index);
    for (const number of numbers) await this.#signInUser(number);
    if (!this.#random.below(4)) await this.#signInUser(2, '二');
    this.service.onPush = (session, message) => {
      for (const user of this.#users) user.onPush(session, message);
    };
  }

  async #signInUser(number: number, deviceName?: string) {
    const user = new SimulatedUser(this, number, deviceName);
    this.#users.push(user);
    const signedIn = user.signIn();
    await this.time.advance(1000);
    await signedIn;
  }

  async #join() {
    for (const user of this.#users) {
      this.#runStep(`${user.name} joins`, (random) => this.#act(user, random));
      await this.time.advance(this.#random.below(3) ? 2500 : 100);
    }
    this.#runHostStep('recording', (host) => {
      void host.startRecording();
      return 'starts recording';
    });
    this.#runHostStep('groups', ({ meeting }) => {
      void meeting!.groups.createMeetingGroup(2, GroupMode.automatic, true);
      return 'creates groups';
    });
  }

  async #runFaultyPhase() {
    const { seed, time, log, service } = this;
    log.write('==== faulty');
    service.faultSources = this.#faultSources;
    const { minutes } = this.options;
    const duration = minutes ? 60_000 * minutes : new SeededRandom(seed, 'faulty').pick(FAULTY_PHASES_MS);
    const end = time.elapsed() + duration;
    for (let turn = 1; time.elapsed() < end; turn++) {
      const random = this.#runStep(`action ${turn}`, (random) => this.#act(random.pick(this.#users), random));
      if (!this.#random.below(6))
        this.#runStep(`fault ${turn}`, (random) =>
          injectFault(service, random.pick(this.#users), random, this.#faultSources),
        );
      // some users act at nearly the same time
      await time.advance(random.below(4) ? 500 + random.below(3500) : random.below(300));
    }
  }

  async #runHealthyPhase() {
    const { time, log, service } = this;
    log.write('==== healthy');
    service.endFaults();
    for (const { device } of this.#users) device.network.restore();
    this.#runHostStep('next recording', (host) => {
      void host.meeting!.operations.cloudRecordStop().then(() => host.startRecording());
      return 'starts the next recording';
    });
    // without these messages, the client would soon reload everything because its push channel is silent
    for (let count = 1; count <= 10; count++) {
      this.#chat(() => `${count}`);
      await time.advance(HEALTHY_PHASE_MS / 10);
      // by now, all requests whose response got lost have timed out
      if (count === 4) this.#runStep('last joins', () => this.#joinAbsent());
    }
    const before = findErrors(service, this.#users);
    await time.advance(SETTLE_MS);
    for (const error of findErrors(service, this.#users)) if (before.includes(error)) log.error(error);
    for (const { name, isOutside, joinRejection, device } of this.#users)
      if (isOutside && !joinRejection && !device.time.isAsleep) log.error(`${name} can't join`);
  }

  /** Lets all users join who aren't in the meeting. Later checks find those who don't succeed. */
  #joinAbsent() {
    const absent = this.#users.filter(
      (user) => user.isOutside && !user.isJoining && !user.device.time.isAsleep,
    );
    for (const user of absent) user.join(this.#password, ['mic', 'camera']);
    return absent.length ? `${absent.map(({ name }) => name).join(' and ')} join again` : undefined;
  }

  /** Checks that each user reads the last message of every other member in the same room. */
  async #checkChat() {
    const present = this.#users.filter((user) => user.isInMeeting);
    const rooms = new Map(present.map((user) => [user, user.meeting]));
    const lastMessage = ({ name }: SimulatedUser) => `the last word of ${name}`;
    this.#chat(lastMessage);
    await this.time.advance(CHAT_TIMEOUT_MS);
    // users who have changed rooms meanwhile, for example because the groups ended, have missed some messages
    const users = present.filter((user) => user.meeting === rooms.get(user));
    for (const error of findChatErrors(users, lastMessage)) this.log.error(error);
  }

  #chat(write: (user: SimulatedUser) => string) {
    for (const user of this.#users)
      if (user.isInMeeting) void user.meeting!.chat.sendChatMessage(write(user), 1);
  }

  #act(user: SimulatedUser, random: SeededRandom) {
    const done = runAction(user, this.#password, random);
    return done && `${user.name}: ${done}`;
  }

  /**
   * Runs a step unless it is excluded. `run` returns what has happened, if anything. Each step has random numbers of
   * its own, so that leaving one out doesn't change the others.
   */
  #runStep(name: string, run: (random: SeededRandom) => string | undefined) {
    this.#setUpSampleMeeting();
    const random = new SeededRandom(this.seed, name);
    const done = this.log.isIncluded(name) && run(random);
    if (done) this.log.write(`[${name}] ${done}`);
    return random;
  }

  /** Runs a step of the meeting's host, in half of the simulations. */
  #runHostStep(name: string, run: (host: SimulatedUser) => string) {
    this.#runStep(name, (random) => {
      const host = this.#users.find((user) => user.isInMeeting && user.meeting!.selfMember.isHost);
      return host && random.below(2) === 0 ? `${host.name} ${run(host)}` : undefined;
    });
  }

  /** Gives the sample meeting its settings, also after its host has ended it and the service has created it again. */
  #setUpSampleMeeting() {
    for (const room of this.service.server.store.meetings.values())
      if (
        room.confid === SAMPLE_MEETING &&
        !room.group.master_uuid &&
        !room.settings.is_allow_group_meeting
      ) {
        room.password = this.#password;
        // pushes them, because the host may have joined already
        changeSettings(this.service.server, room, this.#settings);
      }
  }
}
