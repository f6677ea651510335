import { notify } from '../../service/announce';
import { moveTo, remove } from '../../service/attendance';
import { broadcastToRooms, updateGroup } from '../../service/groups';
import { awaitArrival } from '../../service/presence';
import { mainOf } from '../../service/rooms';
import { GroupState } from '../../src/api/records/meeting';
import { MemType } from '../../src/api/records/member';
import type { FaultyService } from './FaultyService';
import type { Link } from './Network';
import type { SeededRandom } from './SeededRandom';
import type { SimulatedUser } from './SimulatedUser';
import { WeightedTable } from './WeightedTable';

/** What befalls networks, the SFU and the rooms of the service, and how often beside the others of its table. */
interface Fault {
  weight: number;
  /** Answers what has happened, and nothing where it can't. */
  inject(service: FaultyService, user: SimulatedUser, random: SeededRandom): string | undefined;
}

const REFUSABLE = [
  'connect',
  'getRouterRtpCapabilities',
  'createWebRtcTransport',
  'connectWebRtcTransport',
  'join',
  'restartIce',
  'produce',
  'resumeProducer',
  'pauseProducer',
  'closeProducer',
  'subscribeProduce',
];

const outage =
  (...parts: Link[]): Fault['inject'] =>
  (_, { name, device: { network, browser } }, random) => {
    const seconds = 1 + random.below(40);
    const breaks = random.below(2) === 0;
    const isKnown = parts.length > 1 && random.below(2) === 0;
    if (isKnown) browser.setOnline(false);
    void network.cut(parts, seconds * 1000, breaks).then(() => isKnown && browser.setOnline(true));
    const what = parts.length > 1 ? 'network' : `way to the ${parts[0]}`;
    return `${name} has no ${what} for ${seconds} s${isKnown ? ', and knows' : ''}${breaks ? ', and then other connections' : ''}`;
  };

/** The SFU does this with the next few requests of a kind. */
const failure =
  (how: string, { silent = false, isLate = false }): Fault['inject'] =>
  ({ server }, _, random) => {
    const method = random.pick(REFUSABLE);
    const times = silent ? 1 : 1 + random.below(3);
    const delay = isLate ? 500 + random.below(20_000) : 0;
    server.sfu.failures.push({ method, silent, delay, times });
    return `the SFU ${how} ${method}, ${times} times${delay ? `, by ${delay} ms` : ''}`;
  };

/** A phone in a pocket, or a TV whose system freezes the page. */
const sleep: Fault['inject'] = (_, { name, device: { network, application, time } }, random) => {
  if (time.isAsleep) return undefined;
  const seconds = 2 + Math.floor(200 * random.next() ** 2);
  const maybe = () => random.below(2) === 0;
  const [breaks, isHidden, areTimersFirst, hasClockStood] = [maybe(), maybe(), maybe(), maybe()];
  time.fallAsleep();
  // else what is sent there waits for it
  if (breaks) void network.cut(['service', 'sfu', 'media'], seconds * 1000, true);
  void network.trouble(seconds * 1000).then(() => {
    time.wake(areTimersFirst, hasClockStood);
    if (isHidden) time.take(() => application.EventBus.emit('resumed'));
  });
  return `${name}'s device sleeps for ${seconds} s${hasClockStood ? ' with its clock' : ''}${breaks ? ', and then has other connections' : ''}`;
};

const PARTS: Link[][] = [['service'], ['sfu'], ['service', 'sfu', 'media']];

const slowness: Fault['inject'] = (_, { name, device: { network } }, random) => {
  const parts = random.pick(PARTS);
  const seconds = 5 + random.below(60);
  const by = 500 + random.below(3500);
  network.slow(parts, seconds * 1000, by);
  return `${parts.join(' and ')} take ${by} ms longer each way for ${name}, for ${seconds} s`;
};

const ofNetworks = new WeightedTable<Fault>('network', {
  outage: { weight: 35, inject: outage('service', 'sfu', 'media') },
  noService: { weight: 10, inject: outage('service') },
  noSignalling: { weight: 20, inject: outage('sfu') },
  noMedia: { weight: 20, inject: outage('media') },
  deadLine: {
    weight: 15,
    inject(_, { name, device }) {
      for (const socket of device.network.sockets) if (socket.part === 'service') socket.isDead = true;
      return `${name}'s push line is dead`;
    },
  },
  sleep: { weight: 20, inject: sleep },
  slowness: { weight: 20, inject: slowness },
});

/** A service may close a group's room whose members are still there, and has them in the meeting from then on. */
const closedGroup: Fault['inject'] = ({ server }, { name, meeting, place }, random) => {
  const rooms = [...server.store.meetings.values()];
  const room = rooms.find(({ group, members }) => group.master_uuid && members.size);
  if (!room) return undefined;
  const main = mainOf(server.store, room);
  notify(server, room, room.members.values(), 'conf.ended');
  // or has forgotten somebody, who can only join anew
  const isForgotten = place?.room === room && meeting?.uuid === room.uuid && random.below(2) === 0;
  if (isForgotten) remove(server, place.member.memid);
  for (const member of [...room.members.values()]) moveTo(server, { room, member }, main);
  const { group_list_info = [] } = main.group;
  server.store.meetings.delete(room.uuid);
  updateGroup(server.store, main, {
    group_list_info: group_list_info.filter(({ uuid }) => uuid !== room.uuid),
  });
  broadcastToRooms(server, main, 'conf.group_info_del', { uuid: room.uuid });
  return `the service closes ${room.theme}${isForgotten ? `, and has forgotten ${name}` : ''}`;
};

/** An earlier request may arrive only now. */
const strayed: Fault['inject'] = ({ server }, { name, place }) => {
  if (!place || place.member.mem_type === MemType.waiting) return undefined;
  const { room, member } = place;
  const main = mainOf(server.store, room);
  const next = room === main ? server.store.meetings.get(member.group_uuid) : main;
  if (!next || main.group.state !== GroupState.running) return undefined;
  moveTo(server, place, next);
  awaitArrival(server, member);
  return `the service has ${name} in ${next.theme} now`;
};

const ofTheSfu = new WeightedTable<Fault>('SFU', {
  restart: {
    weight: 8,
    inject({ server }) {
      server.sfu.restart();
      return 'the SFU restarts';
    },
  },
  refusal: { weight: 45, inject: failure('refuses', {}) },
  delay: { weight: 32, inject: failure('is late with', { isLate: true }) },
  silence: { weight: 15, inject: failure("doesn't answer", { silent: true }) },
});

const ofTheService = new WeightedTable<Fault>('service', {
  closedGroup: { weight: 40, inject: closedGroup },
  strayed: { weight: 40, inject: strayed },
  outage: {
    weight: 20,
    inject(service, { simulation: { time } }) {
      service.silentUntil = time.elapsed() + 20_000;
      return 'the service answers nobody for 20 s';
    },
  },
});

/** Which parts have faults. */
export type FaultSources = Record<(typeof tables)[number][0] | 'pushes', boolean>;

/** The faults by their source. Those of networks are the most frequent. */
const tables = [
  ['network', ofNetworks],
  ['network', ofNetworks],
  ['sfu', ofTheSfu],
  ['requests', ofTheService],
] as const;

/** Something happens to this user, or to all. */
export function injectFault(
  service: FaultyService,
  user: SimulatedUser,
  random: SeededRandom,
  faultSources: FaultSources,
): string | undefined {
  const possible = tables.filter(([of]) => faultSources[of]);
  if (!possible.length) return undefined;
  const [, table] = random.pick(possible);
  return table.run(random, (row) => row.inject(service, user, random));
}
