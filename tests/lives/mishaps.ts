import { tell } from '../../service/announce';
import { moveTo, remove } from '../../service/attendance';
import { tellRooms, updateGroup } from '../../service/groups';
import { mainOf } from '../../service/rooms';
import { GroupState } from '../../src/api/records/meeting';
import { MemType } from '../../src/api/records/member';
import type { Dice } from './Dice';
import type { Part } from './Network';
import type { Person } from './Person';
import type { Service } from './Service';
import { Table } from './Table';

/** What befalls networks, the SFU and the rooms of the service, and how often beside the others of its table. */
interface Mishap {
  weight: number;
  /** Answers what has happened, and nothing where it can't. */
  strike(service: Service, person: Person, dice: Dice): string | undefined;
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
  (...parts: Part[]): Mishap['strike'] =>
  (_, { name, network, browser }, dice) => {
    const seconds = 1 + dice.below(40);
    const breaks = dice.below(2) === 0;
    const isKnown = parts.length > 1 && dice.below(2) === 0;
    if (isKnown) browser.setOnline(false);
    void network.cut(parts, seconds * 1000, breaks).then(() => isKnown && browser.setOnline(true));
    const what = parts.length > 1 ? 'network' : `way to the ${parts[0]}`;
    return `${name} has no ${what} for ${seconds} s${isKnown ? ', and knows' : ''}${breaks ? ', and then other connections' : ''}`;
  };

/** The SFU does this with the next few requests of a kind. */
const failure =
  (how: string, { silent = false, isLate = false }): Mishap['strike'] =>
  ({ site }, _, dice) => {
    const method = dice.pick(REFUSABLE);
    const times = silent ? 1 : 1 + dice.below(3);
    const delay = isLate ? 500 + dice.below(20_000) : 0;
    site.sfu.failures.push({ method, silent, delay, times });
    return `the SFU ${how} ${method}, ${times} times${delay ? `, by ${delay} ms` : ''}`;
  };

/** A phone in a pocket, or a TV whose system freezes the page. */
const sleep: Mishap['strike'] = (_, { name, network, application }, dice) => {
  const { device } = network;
  if (device.isAsleep) return undefined;
  const seconds = 2 + Math.floor(200 * dice.next() ** 2);
  const [breaks, isHidden, areTimersFirst] = [dice.below(2) === 0, dice.below(2) === 0, dice.below(2) === 0];
  device.fallAsleep();
  // else what is sent there waits for it
  if (breaks) void network.cut(['service', 'sfu', 'media'], seconds * 1000, true);
  void network.trouble(seconds * 1000).then(() => {
    device.wake(areTimersFirst);
    if (isHidden) device.take(() => application.EventBus.emit('resumed'));
  });
  return `${name}'s device sleeps for ${seconds} s${breaks ? ', and then has other connections' : ''}`;
};

const PARTS: Part[][] = [['service'], ['sfu'], ['service', 'sfu', 'media']];

const slowness: Mishap['strike'] = (_, { name, network }, dice) => {
  const parts = dice.pick(PARTS);
  const seconds = 5 + dice.below(60);
  const by = 500 + dice.below(3500);
  network.slow(parts, seconds * 1000, by);
  return `${parts.join(' and ')} take ${by} ms longer each way for ${name}, for ${seconds} s`;
};

const ofNetworks = new Table<Mishap>('network', {
  outage: { weight: 35, strike: outage('service', 'sfu', 'media') },
  noService: { weight: 10, strike: outage('service') },
  noSignalling: { weight: 20, strike: outage('sfu') },
  noMedia: { weight: 20, strike: outage('media') },
  deadLine: {
    weight: 15,
    strike(_, { name, network }) {
      for (const socket of network.sockets) if (socket.part === 'service') socket.isDead = true;
      return `${name}'s push line is dead`;
    },
  },
  sleep: { weight: 20, strike: sleep },
  slowness: { weight: 20, strike: slowness },
});

/** A service may close a group's room whose members are still there, and has them in the meeting from then on. */
const closedGroup: Mishap['strike'] = ({ site }, { name, meeting, place }, dice) => {
  const rooms = [...site.world.meetings.values()];
  const room = rooms.find(({ group, members }) => group.master_uuid && members.size);
  if (!room) return undefined;
  const main = mainOf(site.world, room);
  tell(site, room, room.members.values(), 'conf.ended');
  // or has forgotten somebody, who can only join anew
  const isForgotten = place?.room === room && meeting?.uuid === room.uuid && dice.below(2) === 0;
  if (isForgotten) remove(site, place.member.memid);
  for (const member of [...room.members.values()]) moveTo(site, { room, member }, main);
  const { group_list_info = [] } = main.group;
  site.world.meetings.delete(room.uuid);
  updateGroup(site.world, main, {
    group_list_info: group_list_info.filter(({ uuid }) => uuid !== room.uuid),
  });
  tellRooms(site, main, 'conf.group_info_del', { uuid: room.uuid });
  return `the service closes ${room.theme}${isForgotten ? `, and has forgotten ${name}` : ''}`;
};

/** An earlier request may arrive only now. */
const strayed: Mishap['strike'] = ({ site }, { name, place }) => {
  if (!place || place.member.mem_type === MemType.waiting) return undefined;
  const { room, member } = place;
  const main = mainOf(site.world, room);
  const next = room === main ? site.world.meetings.get(member.group_uuid) : main;
  if (!next || main.group.state !== GroupState.running) return undefined;
  moveTo(site, place, next);
  return `the service has ${name} in ${next.theme} now`;
};

const ofTheSfu = new Table<Mishap>('SFU', {
  restart: {
    weight: 8,
    strike({ site }) {
      site.sfu.restart();
      return 'the SFU restarts';
    },
  },
  refusal: { weight: 45, strike: failure('refuses', {}) },
  delay: { weight: 32, strike: failure('is late with', { isLate: true }) },
  silence: { weight: 15, strike: failure("doesn't answer", { silent: true }) },
});

const ofTheService = new Table<Mishap>('service', {
  closedGroup: { weight: 40, strike: closedGroup },
  strayed: { weight: 40, strike: strayed },
  outage: {
    weight: 20,
    strike(service, { time }) {
      service.silentUntil = time.elapsed() + 20_000;
      return 'the service answers nobody for 20 s';
    },
  },
});

/** By the climate in which they happen; networks have the most. */
const tables = [
  ['network', ofNetworks],
  ['network', ofNetworks],
  ['sfu', ofTheSfu],
  ['requests', ofTheService],
] as const;

/** Something happens to this person, or to all. */
export function strike(
  service: Service,
  person: Person,
  dice: Dice,
  climate: Record<(typeof tables)[number][0], boolean>,
): string | undefined {
  const possible = tables.filter(([of]) => climate[of]);
  if (!possible.length) return undefined;
  const [, table] = dice.pick(possible);
  return table.draw(dice, (row) => row.strike(service, person, dice));
}
