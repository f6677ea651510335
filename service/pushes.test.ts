import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type Service, startService } from './Service';
import { Person } from './testing';

const names = ['host', 'coHost', 'li', 'wang', 'waiting', 'outside'] as const;
type Name = (typeof names)[number];
const everybody: Name[] = ['host', 'coHost', 'li', 'wang'];

let service: Service;
let people: Record<Name, Person>;
const id = (name: Name) => ({ memid: people[name].memid });
const one = (name: Name) => ({ mems: [id(name)] });
const about = (name: Name, values: object) => ({ memlist: [{ ...id(name), ...values }] });

beforeAll(async () => {
  service = await startService();
  const entries = names.map(async (name, index) => [name, await Person.signIn(service, index + 1)]);
  people = Object.fromEntries(await Promise.all(entries));
  await people.host.create();
  for (const name of ['coHost', 'li', 'wang'] as const) await people[name].join(people.host.uuid);
  await people.host.act('PUT cohost', { mem: id('coHost'), action: 1 });
  await people.host.act('PUT settings', { is_enable_waiting_room: 1 });
  await people.waiting.join(people.host.uuid);
  people.outside.uuid = people.host.uuid;
});
afterAll(() => service.close());

const eventsOfAll = async () =>
  Object.fromEntries(
    await Promise.all(names.map(async (name) => [name, await people[name].pushed()] as const)),
  );
beforeEach(eventsOfAll);

interface Row {
  by: Name;
  request: string;
  body: () => object;
  event: string;
  payload?: () => object;
  to: Name[];
  /** A user whose request is rejected. */
  not: Name;
}

const chat = (
  by: Name,
  msg_to_type: number,
  receiver: () => string,
  to: Name[],
  not: Name = 'outside',
): Row => ({
  by,
  request: 'POST chat',
  body: () => ({ sender: people[by].memid, msg_to_type, receiver: receiver(), content: { msg: '你好' } }),
  event: 'conf.chat_msg',
  payload: () => ({ chat_msgs: [{ sender: people[by].memid, msg_to_type, content: { msg: '你好' } }] }),
  to,
  not,
});

const toOne = (request: string, key: string, value: unknown, event: string): Row => ({
  by: 'host',
  request,
  body: () => ({ [key]: value, ...one('li') }),
  event,
  to: ['li'],
  not: 'wang',
});

const setting = (request: string, settings: object, by: Name = 'host'): Row => ({
  by,
  request,
  body: () => settings,
  event: 'conf.setting_changed',
  payload: () => ({ settings }),
  to: everybody,
  not: 'li',
});

const recording = (action: number, what: string): Row => ({
  by: 'coHost',
  request: 'POST cloud-recording',
  body: () => ({ action }),
  event: `conf.cloud_recording_${what}`,
  to: everybody,
  not: 'li',
});

const rows: Row[] = [
  toOne('PUT mute', 'mute', 1, 'require.mute'),
  toOne('PUT mute', 'mute', 0, 'request.unmute'),
  toOne('PUT video', 'video_off', 1, 'require.off_video'),
  toOne('PUT video', 'video_off', 0, 'request.open_video'),
  toOne('PUT trun-share', 'any', 1, 'require.stop_share'),
  setting('PUT settings', { chat_priviledge_type: 1 }, 'coHost'),
  setting('PUT settings', { share_priviledge_type: 2 }),
  recording(1, 'started'),
  recording(2, 'paused'),
  recording(3, 'resumed'),
  recording(4, 'stoped'),
  chat('li', 1, () => '', everybody),
  chat('li', 1, () => people.wang.memid, ['li', 'wang']),
  chat('waiting', 3, () => 'host', ['host', 'waiting']),
  chat('waiting', 3, () => people.li.memid, ['host', 'waiting']),
  chat('host', 3, () => '', ['host', 'waiting'], 'coHost'),
  {
    by: 'host',
    request: 'PUT mute-all',
    body: () => ({ mute: 1, is_allow_unmute_self: 0 }),
    event: 'conf.setting_changed',
    payload: () => ({ settings: { is_mute_all: 1, is_allow_unmute_self: 0 } }),
    to: everybody,
    not: 'li',
  },
  {
    by: 'coHost',
    request: 'PUT spotlight',
    body: () => ({ is_spotlight: 1, ...one('host') }),
    event: 'user.spotlight_changed',
    payload: () => about('host', { is_spotlight: 1, spotlight_seq: 1 }),
    to: everybody,
    not: 'li',
  },
  {
    by: 'li',
    request: 'PUT participants/handsup',
    body: () => ({ ...id('li'), mem_type: 1, is_handsup: 1, handsup_reason: '提问' }),
    event: 'user.handsup',
    payload: () => about('li', { mem_type: 1, handsup_reason: '提问' }),
    to: everybody,
    not: 'host',
  },
  {
    by: 'coHost',
    request: 'PUT handsdowns',
    body: () => one('li'),
    event: 'user.handsdown',
    payload: () => about('li', { mem_type: 1 }),
    to: everybody,
    not: 'wang',
  },
  {
    by: 'li',
    request: 'PUT participants/rename',
    body: () => ({ ...id('li'), mem_type: 1, username: '小李' }),
    event: 'user.name_changed',
    payload: () => about('li', { username: '小李' }),
    to: everybody,
    not: 'waiting',
  },
  {
    by: 'host',
    request: 'PUT names',
    body: () => ({ mems: [{ ...id('wang'), mem_type: 1, username: '老王' }] }),
    event: 'user.name_changed',
    payload: () => about('wang', { username: '老王' }),
    to: everybody,
    not: 'li',
  },
  {
    by: 'host',
    request: 'PUT host',
    body: () => ({ mem: id('coHost') }),
    event: 'user.role_changed',
    payload: () => ({
      memlist: [
        { ...id('coHost'), role: 1 },
        { ...id('host'), role: 3 },
      ],
    }),
    to: everybody,
    not: 'li',
  },
  {
    by: 'host',
    request: 'PUT grab-host',
    body: () => ({}),
    event: 'user.role_changed',
    payload: () => ({
      memlist: [
        { ...id('host'), role: 1 },
        { ...id('coHost'), role: 3 },
      ],
    }),
    to: everybody,
    not: 'li',
  },
];

describe('pushes only to the members concerned', () => {
  it.each(rows)('$request by $by: $event', async ({ by, request, body, event, payload, to, not }) => {
    const refused = {
      ...body(),
      memid: undefined,
      sender: undefined,
      operator: people[not].memid || undefined,
    };
    expect(await people[not].act(request, refused)).toMatchObject({ result: 303403 });
    expect(Object.values(await eventsOfAll()).flat()).toEqual([]);

    expect(await people[by].act(request, body())).toMatchObject({ result: 0 });
    const events = await eventsOfAll();
    const expected = [{ event, uuid: people.host.uuid, payload: payload?.() ?? {} }];
    for (const name of names) expect(events[name], name).toMatchObject(to.includes(name) ? expected : []);
  });
});

it('rejects requests in the name of another member', async () => {
  const claim = { operator: people.host.memid, mute: 1, ...one('wang') };
  expect(await people.li.act('PUT mute', claim)).toMatchObject({ result: 303403 });
  expect(await people.coHost.act('PUT kickout', { persistent: 0, ...one('host') })).toMatchObject({
    result: 303403,
  });
});

it("rejects messages to a member who isn't in the addressed room", async () => {
  for (const [msg_to_type, name] of [[1, 'waiting'] as const, [3, 'li'] as const]) {
    const message = { msg_to_type, receiver: people[name].memid, content: { msg: '你好' } };
    expect(await people.host.act('POST chat', message)).toMatchObject({ result: 303404 });
  }
  expect(Object.values(await eventsOfAll()).flat()).toEqual([]);
});

it('rejects the join of a member whom the host has banned', async () => {
  await people.host.act('PUT kickout', { persistent: 1, ...one('wang') });
  expect(await people.wang.pushed()).toMatchObject([{ event: 'require.kickout' }]);
  expect(await people.li.pushed()).toMatchObject([{ event: 'user.left', payload: about('wang', {}) }]);
  expect(await people.wang.join(people.host.uuid)).toMatchObject({ result: 303012 });
});
