import { notify } from '../../service/announce';
import { removeMember } from '../../service/attendance';
import { broadcastToRooms, updateGroup } from '../../service/groups';
import { moveMember } from '../../service/presence';
import { mainMeetingOf } from '../../service/rooms';
import { GroupState } from '../../src/api/records/meeting';
import { MemType } from '../../src/api/records/member';
import type { FaultyService } from './FaultyService';
import type { Link } from './Network';
import type { SeededRandom } from './SeededRandom';
import type { SimulatedUser } from './SimulatedUser';
import { Socket } from './sockets';
import { WeightedTable } from './WeightedTable';

/** A fault of a device, a network, the SFU or the service. */
interface Fault {
  /** How often the fault is chosen, compared to the others of its table. */
  weight: number;
  /** Returns what has happened, or `undefined` if the fault isn't possible now. */
  inject(service: FaultyService, user: SimulatedUser, random: SeededRandom): string | undefined;
}

const SFU_REQUESTS = [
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
  (...links: Link[]): Fault['inject'] =>
  (_, { name, device: { network, browser } }, random) => {
    const seconds = 1 + random.below(40);
    const breaks = random.below(2) === 0;
    const isKnown = links.length > 1 && random.below(2) === 0;
    if (isKnown) browser.setOnline(false);
    void network.interrupt(links, seconds * 1000, breaks).then(() => isKnown && browser.setOnline(true));
    const what = links.length > 1 ? 'network' : `connection to the ${links[0]}`;
    return `${name} has no ${what} for ${seconds} s${isKnown ? ', and the browser notices' : ''}${breaks ? ', and then new connections' : ''}`;
  };

/** The SFU rejects the next requests of one kind, doesn't respond, or responds late. */
const failure =
  (how: string, { silent = false, isLate = false }): Fault['inject'] =>
  ({ server }, _, random) => {
    const method = random.pick(SFU_REQUESTS);
    const times = silent ? 1 : 1 + random.below(3);
    const delay = isLate ? 500 + random.below(20_000) : 0;
    server.sfu.failures.push({ method, silent, delay, times });
    return `the SFU ${how} ${method}, ${times} times${delay ? `, by ${delay} ms` : ''}`;
  };

/** The device sleeps, for example a locked phone or a TV whose system freezes the page. */
const sleep: Fault['inject'] = (_, { name, device: { network, application, time } }, random) => {
  if (time.isAsleep) return undefined;
  const seconds = 2 + Math.floor(200 * random.next() ** 2);
  const isTrue = () => random.below(2) === 0;
  const [breaks, isHidden, areTimersFirst, hasClockStopped] = [isTrue(), isTrue(), isTrue(), isTrue()];
  time.fallAsleep();
  // otherwise messages to the device are delivered when it wakes
  if (breaks) void network.interrupt(['service', 'sfu', 'media'], seconds * 1000, true);
  void network.waitForEnd(seconds * 1000).then(() => {
    time.wake(areTimersFirst, hasClockStopped);
    if (isHidden) time.take(() => application.EventBus.emit('resumed'));
  });
  return `${name}'s device sleeps for ${seconds} s${hasClockStopped ? ', and its clock stops' : ''}${breaks ? ', and then it has new connections' : ''}`;
};

const SLOW_LINKS: Link[][] = [['service'], ['sfu'], ['service', 'sfu', 'media']];

const slowness: Fault['inject'] = (_, { name, device: { network } }, random) => {
  const links = random.pick(SLOW_LINKS);
  const seconds = 5 + random.below(60);
  const by = 500 + random.below(3500);
  network.slow(links, seconds * 1000, by);
  return `${name}'s connections to ${links.join(', ')} are ${by} ms slower each way for ${seconds} s`;
};

const networkFaults = new WeightedTable<Fault>('network', {
  outage: { weight: 35, inject: outage('service', 'sfu', 'media') },
  noService: { weight: 10, inject: outage('service') },
  noSignalling: { weight: 20, inject: outage('sfu') },
  noMedia: { weight: 20, inject: outage('media') },
  deadPushConnection: {
    weight: 15,
    inject(_, { name, device }) {
      for (const socket of device.network.sockets)
        if (socket.part === 'service' && socket.readyState === Socket.OPEN) socket.isDead = true;
      return `${name}'s push connection is dead`;
    },
  },
  sleep: { weight: 20, inject: sleep },
  slowness: { weight: 20, inject: slowness },
});

/** The service closes a group that still has members, and moves them to the main meeting. */
const closedGroup: Fault['inject'] = ({ server }, { name, meeting, place }, random) => {
  const rooms = [...server.store.meetings.values()];
  const room = rooms.find(({ group, members }) => group.master_uuid && members.size);
  if (!room) return undefined;
  const main = mainMeetingOf(server.store, room);
  notify(server, room, room.members.values(), 'conf.ended');
  // a member whom the service has removed can only join as a new one
  const isRemoved = place?.room === room && meeting?.uuid === room.uuid && random.below(2) === 0;
  if (isRemoved) removeMember(server, place.member.memid);
  for (const member of [...room.members.values()]) moveMember(server, { room, member }, main);
  const { group_list_info = [] } = main.group;
  server.store.meetings.delete(room.uuid);
  updateGroup(server.store, main, {
    group_list_info: group_list_info.filter(({ uuid }) => uuid !== room.uuid),
  });
  broadcastToRooms(server, main, 'conf.group_info_del', { uuid: room.uuid });
  return `the service closes ${room.theme}${isRemoved ? `, and removes ${name}` : ''}`;
};

/** The service moves a member, as if an earlier request of theirs had arrived late. */
const lateMove: Fault['inject'] = ({ server }, { name, place }) => {
  if (!place || place.member.mem_type === MemType.waiting) return undefined;
  const { room, member } = place;
  const main = mainMeetingOf(server.store, room);
  const next = room === main ? server.store.meetings.get(member.group_uuid) : main;
  if (!next || main.group.state !== GroupState.running) return undefined;
  moveMember(server, place, next);
  return `the service moves ${name} to ${next.theme}`;
};

const sfuFaults = new WeightedTable<Fault>('SFU', {
  restart: {
    weight: 8,
    inject({ server }) {
      server.sfu.restart();
      return 'the SFU restarts';
    },
  },
  rejection: { weight: 45, inject: failure('rejects', {}) },
  delay: { weight: 32, inject: failure('is late to answer', { isLate: true }) },
  silence: { weight: 15, inject: failure("doesn't respond to", { silent: true }) },
});

const serviceFaults = new WeightedTable<Fault>('service', {
  closedGroup: { weight: 40, inject: closedGroup },
  lateMove: { weight: 40, inject: lateMove },
  outage: {
    weight: 20,
    inject(service, { simulation: { time } }) {
      service.silentUntil = time.elapsed() + 20_000;
      return 'the service responds to no request for 20 s';
    },
  },
});

/** Which parts have faults. */
export type FaultSources = Record<(typeof tables)[number][0] | 'pushes', boolean>;

/** The faults by their source. Those of networks are the most frequent. */
const tables = [
  ['network', networkFaults],
  ['network', networkFaults],
  ['sfu', sfuFaults],
  ['requests', serviceFaults],
] as const;

/** Lets one of the possible faults happen, to this user or to all. Returns what has happened, if anything. */
export function injectFault(
  service: FaultyService,
  user: SimulatedUser,
  random: SeededRandom,
  faultSources: FaultSources,
): string | undefined {
  const possible = tables.filter(([source]) => faultSources[source]);
  if (!possible.length) return undefined;
  const [, table] = random.pick(possible);
  return table.run(random, (row) => row.inject(service, user, random));
}
