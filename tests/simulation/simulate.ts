import { signToken } from '../../service/tokens';
import { type Variant, variantDescriptions } from '../../service/variants';
import { GroupMode } from '../../src/api/records/meeting';
import { runAction } from './actions';
import { FaultyService } from './FaultyService';
import { injectFault } from './faults';
import { findErrors, findLeaks } from './finalChecks';
import { startLiveChecks } from './liveChecks';
import { ALWAYS_OPEN, Person, type Simulation } from './Person';
import { SeededRandom, seedGlobalRandom } from './SeededRandom';
import { SimulatedTime } from './SimulatedTime';
import { SimulationLog } from './SimulationLog';

/** The key of all tokens is made by true chance, before the dice of the first life are loaded. */
signToken({ user: 0, session: '' });

/** How long all have their moods. What is wrong is seen best in the end, and only a long life has long absences. */
const FAULTY_MS = [30_000, 60_000, 180_000];
/** Long enough for those who are called back from a group, and take their time. */
const HEALTHY = 95_000;
/** What is wrong for a moment only was just changing. */
const SETTLE_MS = 2000;
/** Then the service misses also those whom it has not heard leave. */
const MEMBER_TIMEOUT_MS = 125_000;
/** How long the SFU may remember whom it has lost. */
const PEER_TIMEOUTS_MS = [0, 5000, 60_000, 120_000];

/**
 * Some people live in a meeting while the service, its SFU and the networks have their moods, unless it `isCalm`; then
 * all is well for a minute. Answers their story, with what was wrong then. `without` leaves out what is named there. What the
 * service does otherwise falls by lot, unless it is `chosen`.
 */
export async function simulate(
  seed: number,
  open: Simulation['open'],
  isCalm = false,
  without: ReadonlySet<string> = new Set(),
  chosen?: readonly Variant[],
) {
  const random = new SeededRandom(seed, 'simulation');
  seedGlobalRandom(seed);
  const time = new SimulatedTime();
  const log = new SimulationLog(time, without);
  const peerTimeoutMs = random.pick(PEER_TIMEOUTS_MS);
  const lot = new SeededRandom(seed, 'variants');
  const all = lot.below(2) ? (Object.keys(variantDescriptions) as Variant[]) : [];
  const dealt = all.filter((variant) => !lot.below(4) && log.isIncluded(variant));
  const variants = new Set(chosen ?? dealt);
  const service = new FaultyService(seed, time, log, { peerTimeoutMs, variants });
  const isFaulty = () => random.below(2) === 0 && !isCalm;
  const faultSources = { requests: isFaulty(), pushes: isFaulty(), network: isFaulty(), sfu: isFaulty() };
  log.write(`the SFU remembers for ${peerTimeoutMs / 1000} s`);
  for (const variant of variants) log.write(variantDescriptions[variant]);
  log.write(
    `faults: ${
      Object.entries(faultSources)
        .flatMap(([what, is]) => (is ? what : []))
        .join(', ') || 'nothing'
    }`,
  );

  const password = random.below(5) ? '' : '2468';
  const settings = {
    is_allow_group_meeting: 1,
    is_allow_group_return: random.below(2),
    is_allow_group_select: random.below(2),
    is_allow_kickout_rejoin: 1,
    is_enable_waiting_room: Number(!random.below(4)),
  };
  const instant = random.below(4) ? undefined : { confid: '60000001', settings };
  const simulation: Simulation = { seed, time, log, service, open, instant };
  /** Sets up the meeting of the sample data, also after its host has ended it and the service has created it again. */
  const prepare = () => {
    for (const room of service.server.store.meetings.values())
      if (room.confid === ALWAYS_OPEN && !room.group.master_uuid && !room.settings.is_allow_group_meeting)
        Object.assign(room, { password, settings: { ...room.settings, ...settings } });
  };

  const people: Person[] = [];
  const come = async (user: number, device = '') => {
    const person = new Person(simulation, user, device);
    people.push(person);
    const coming = person.signIn(device);
    await time.advance(1000);
    await coming;
  };
  const count = 2 + random.below(4);
  for (let user = 1; user <= count; user++) await come(user);
  if (!random.below(4)) await come(2, '二');
  service.onPush = (session, message) => {
    for (const person of people) person.onPush(session, message);
  };

  const isWell = !Object.values(faultSources).includes(true);
  const stopWatching = startLiveChecks(simulation, people, isWell);

  async function step(name: string, event: (random: SeededRandom) => string | undefined) {
    prepare();
    const own = new SeededRandom(seed, name);
    const done = log.isIncluded(name) && event(own);
    if (done) log.write(`[${name}] ${done}`);
    return own;
  }
  for (const person of people) {
    await step(`${person.name} comes`, (random) => {
      const done = runAction(person, password, random);
      return done && `${person.name}: ${done}`;
    });
    await time.advance(random.below(3) ? 2500 : 100);
  }
  const findHost = () => people.find(({ isInside, meeting }) => isInside && meeting!.selfMember.isHost);
  await step('recording', (random) => {
    const host = findHost();
    if (!host || random.below(2)) return undefined;
    void host.meeting!.operations.cloudRecordStart();
    return `${host.name} starts recording`;
  });
  await step('groups', (random) => {
    const host = findHost();
    if (!host || random.below(2)) return undefined;
    void host.meeting!.groups.createMeetingGroup(2, GroupMode.automatic, true);
    return `${host.name} creates groups`;
  });

  log.write('==== faulty');
  service.faultSources = faultSources;
  const end = time.elapsed() + new SeededRandom(seed, 'faulty').pick(FAULTY_MS);
  for (let turn = 1; time.elapsed() < end; turn++) {
    const own = await step(`action ${turn}`, (random) => {
      const person = random.pick(people);
      const done = runAction(person, password, random);
      return done && `${person.name}: ${done}`;
    });
    if (!random.below(6))
      await step(`fault ${turn}`, (random) =>
        injectFault(service, random.pick(people), random, faultSources),
      );
    // some users act at nearly the same time
    await time.advance(own.below(4) ? 500 + own.below(3500) : own.below(300));
  }

  log.write('==== healthy');
  service.faultSources = { requests: false, pushes: false };
  service.silentUntil = 0;
  service.server.sfu.failures = [];
  for (const { network } of people) network.restore();
  await step('next recording', (random) => {
    const host = findHost();
    if (!host || random.below(2)) return undefined;
    const { operations } = host.meeting!;
    void operations.cloudRecordStop().then(() => operations.cloudRecordStart());
    return `${host.name} starts the next recording`;
  });
  // they go on talking: silence would give reason to look for what was missed
  for (let word = 1; word <= 10; word++) {
    for (const { meeting, isInside } of people)
      if (isInside) void meeting!.chat.sendChatMessage(`${word}`, 1);
    await time.advance(HEALTHY / 10);
  }
  const before = findErrors(service, people);
  await time.advance(SETTLE_MS);
  for (const text of findErrors(service, people)) if (before.includes(text)) log.error(text);

  const rooms = people.map(({ meeting }) => meeting);
  for (const { meeting, name, isInside } of people)
    if (isInside) void meeting!.chat.sendChatMessage(`the last word of ${name}`, 1);
  await time.advance(10_000);
  // who goes elsewhere meanwhile, as when a discussion has ended, writes and reads in two rooms
  const listening = people.filter(({ meeting }, at) => meeting === rooms[at]);
  for (const text of unread(listening)) log.error(text);

  stopWatching();

  for (const person of people) person.leave();
  await time.advance(MEMBER_TIMEOUT_MS);
  for (const text of findLeaks(service, people)) log.error(text);
  return log;
}

/** Whoever hasn't read each last word of their room once, or has read what was for others. */
function unread(people: readonly Person[]) {
  const inside = people.filter(
    ({ isInside, place, meeting }) => isInside && place?.room.uuid === meeting?.uuid,
  );
  return inside.flatMap(({ name, meeting }) => {
    const texts = meeting!.chat.meetingChatList.peek().map(({ content }) => content?.msg?.trim() ?? '');
    const { userid } = meeting!.selfMember;
    const foreign = texts.filter((text) => text.startsWith('only for') && !text.includes(userid));
    const wrong = inside.flatMap((other) => {
      if (other.meeting!.uuid !== meeting!.uuid) return [];
      const count = texts.filter((text) => text === `the last word of ${other.name}`).length;
      return count === 1 ? [] : `${name} has read ${other.name} ${count} times`;
    });
    return foreign.length ? [...wrong, `${name} has read what was for others`] : wrong;
  });
}
