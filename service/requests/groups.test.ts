/*
 * Tests group rooms through the API of a real service, from creating groups to moving members,
 * closing and banning. The first two tests share one meeting and build on each other: the second
 * adds a group to those that the first leaves behind, and expects the push messages since then.
 * The last two create meetings of their own. Each exact list of events relies on `pushed()`
 * returning what has arrived since that person's previous call, so an added or removed call
 * changes later expectations.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { MemType } from '../../src/api/records/member';
import { clock } from '../../src/core/clock';
import { TestTime } from '../../src/core/TestTime';
import { type Service, startService } from '../Service';
import { Person } from '../testing';

let service: Service;
let host: Person;
let li: Person;
let wang: Person;
// The host has to create the meeting before the others join, since they need its `uuid`. They join
// one after the other, because a later test expects the members in this order.
beforeAll(async () => {
  service = await startService();
  [host, li, wang] = await Person.signInAll(service, 1, 2, 3);
  await host.create();
  for (const person of [li, wang]) await person.join(host.uuid);
});
afterAll(async () => {
  await service.close();
  clock.use();
});

const names = async (person: Person) => (await person.pushed()).map(({ event }) => event);
/**
 * Inserts the main meeting's id into a short path: 'POST info/UUID/add' becomes 'POST
 * /cc/v1/conferences/group/info/<host.uuid>/add'. The id stays that of the main meeting even when
 * the person is in a group.
 */
const inGroup = (person: Person, request: string, body: object) => {
  const [method, path] = request.split(' ');
  return person.call(`${method} /cc/v1/conferences/group/${path?.replace('UUID', host.uuid)}`, {
    operator: person.memid,
    ...body,
  });
};
/**
 * Passes the existing `memid`, so that the person changes rooms as the same member instead of
 * joining as a new one.
 */
const enter = (person: Person, uuid: string) =>
  person.enter('POST /cc/v1/conferences/join', { uuid, memid: person.memid, username: '' });

it('moves members into groups, and back to the main meeting', async () => {
  const main = host.uuid;
  // Li isn't the host, so even a well-formed request is refused.
  expect(await inGroup(li, 'POST UUID/set', { state: 4, mode: 1, group_num: 2 })).toMatchObject({
    result: 303403,
  });
  // Clears the messages about joining, so that the next check sees just the effect of creating the
  // groups.
  await Promise.all([host, li, wang].map(names));
  // State 2 creates the groups without starting them, and mode 1 distributes the members: li gets
  // the first group, wang the second, and the host none.
  await inGroup(host, 'POST UUID/set', { state: 2, mode: 1, group_num: 2 });
  expect(await names(li)).toEqual(['conf.group_open']);
  const { group } = await host.meeting();
  const [first, second] = group.group_list_info;
  expect(group).toMatchObject({
    state: 2,
    mode: 1,
    group_list_info: [{ name: '讨论组1' }, { name: '讨论组2' }],
  });
  const all = async () =>
    (await host.call(`GET /cc/v1/conferences/group/info/${main}/get?operator=${host.memid}`)).data;
  expect((await all()).map((member: { group_uuid: string }) => member.group_uuid)).toEqual([
    '',
    first.uuid,
    second.uuid,
  ]);

  // An assigned group can't be entered until the host has started the groups.
  expect(await enter(li, first.uuid)).toMatchObject({ result: 303055 });
  await inGroup(host, 'POST UUID/set', { state: 3 });
  expect(await li.pushed()).toMatchObject([
    { event: 'conf.group_start', payload: { start_time: expect.any(Number) } },
  ]);
  // Running groups don't open every door: li is assigned to the first one and can't enter the
  // second.
  expect(await enter(li, second.uuid)).toMatchObject({ result: 303055 });
  const before = li.memid;
  expect((await enter(li, first.uuid)).data[0]).toMatchObject({
    conf: { uuid: first.uuid, conf_type: 5, theme: '讨论组1', group: { master_uuid: main, state: 3 } },
    mem: { memid: before, is_group: 1 },
  });
  // Wang has stayed in the main meeting, where li's change of rooms appears as a departure
  // followed by a change of group membership.
  expect(await names(wang)).toEqual([
    'conf.group_open',
    'conf.group_start',
    'user.left',
    'conf.group_mem_change',
  ]);

  await li.pushed();
  // Li has to be inside the group for this request, as the route refuses members of other rooms.
  await inGroup(li, 'POST UUID/request_host_join', { group_uuid: first.uuid });
  await inGroup(host, 'POST UUID/broadcast', { content: '还有五分钟' });
  expect(await li.pushed()).toMatchObject([
    {
      event: 'conf.group_broadcast',
      uuid: first.uuid,
      payload: { chat_msgs: [{ content: { msg: '还有五分钟' } }] },
    },
  ]);
  // The host's queue also holds earlier messages, so this looks for one event instead of comparing
  // the list.
  expect(await names(host)).toContain('request.host_join_group');

  // While the groups run, returning is refused too, because the host hasn't allowed it in this
  // meeting. Closing the groups below lifts that.
  expect(await enter(li, main)).toMatchObject({ result: 303055 });
  await inGroup(host, 'POST UUID/set', { state: 1 });
  expect(await li.pushed()).toMatchObject([{ event: 'conf.group_close', uuid: first.uuid }]);
  // New groups can be created while li is still in an old one.
  expect(await inGroup(host, 'POST UUID/set', { state: 2, mode: 2, group_num: 1 })).toMatchObject({
    result: 0,
  });
  // The push about new groups goes to the main meeting, and li is still in the old group, so
  // nothing arrives.
  expect(await li.pushed()).toEqual([]);
  expect((await enter(li, main)).data[0]).toMatchObject({
    conf: { uuid: main },
    mem: { memid: before, is_group: 0 },
  });
  expect(await names(wang)).toEqual([
    'conf.group_broadcast',
    'conf.group_close',
    'conf.group_open',
    'user.joined',
    'conf.group_mem_change',
  ]);
});

it('lets the host change groups, and members choose one if the host allows it', async () => {
  const added = await inGroup(host, 'POST info/UUID/add', { group_name: '设计' });
  expect(added.result).toBe(0);
  // Li's queue may still hold messages from the previous test, so the right one is searched for.
  const addition = (await li.pushed()).find(({ event }) => event === 'conf.group_info_add');
  const { uuid } = addition!.payload as { uuid: string };
  await inGroup(host, 'PUT info/UUID/edit', { group_uuid: uuid, group_name: '设计二组' });
  const move = { mems: [li.memid], form: host.uuid, to: uuid };
  // The next three moves separate the conditions: refused without the host's permission, refused
  // for somebody else in spite of it, and accepted for li alone.
  expect(await inGroup(li, 'PUT UUID/member', move)).toMatchObject({ result: 303403 });
  await host.act('PUT settings', { is_allow_group_select: 1 });
  expect(await inGroup(li, 'PUT UUID/member', { ...move, mems: [wang.memid] })).toMatchObject({
    result: 303403,
  });
  expect(await inGroup(li, 'PUT UUID/member', move)).toMatchObject({ result: 0 });
  // The list contains no trace of the refused moves, which shows that they fail before anything is
  // pushed.
  expect(await wang.pushed()).toMatchObject([
    { event: 'conf.group_info_add' },
    { event: 'conf.group_info_update', payload: { name: '设计二组' } },
    { event: 'conf.setting_changed' },
    { event: 'conf.group_move', payload: { memid: li.memid, uuid } },
    { event: 'conf.group_mem_change' },
  ]);
  // Li is assigned to this group, so deleting it first moves li to the main meeting. That's why
  // the move arrives before the deletion.
  await inGroup(host, 'DELETE info/UUID/del', { group_uuid: uuid });
  expect(await names(wang)).toEqual(['conf.group_move', 'conf.group_mem_change', 'conf.group_info_del']);
});

it('applies the settings of a group only to that group, and bans removed members from all rooms', async () => {
  const [zhao, liu] = await Person.signInAll(service, 4, 6);
  await zhao.create();
  await liu.join(zhao.uuid);
  const main = zhao.uuid;
  // State 4 creates and starts in one step. With the defaults, there is one group to which liu is
  // assigned automatically, so just the host has to be moved there.
  await zhao.groups('POST set', { state: 4 });
  const { group } = await zhao.meeting();
  const to = group.group_list_info[0].uuid;
  await zhao.groups('PUT member', { mems: [zhao.memid], form: main, to });
  for (const person of [zhao, liu]) await enter(person, to);
  // Sent from inside the group: the lock applies to that room, while the permission to return
  // belongs to the main meeting. The next check reads both values from the main meeting.
  await zhao.act('PUT settings', { is_lock: 1, is_allow_group_return: 1 });
  expect((await zhao.call(`GET /cc/v1/conferences/${main}`)).data[0]).toMatchObject({
    settings: { is_lock: 0, is_allow_group_return: 1 },
  });
  const mems = [{ memid: liu.memid }];
  await zhao.act('PUT transfer-room', { action: 2, mems });
  // The waiting room is that of the main meeting, so liu leaves the group altogether.
  expect((await liu.pushed()).pop()).toMatchObject({
    event: 'require.join_waiting_room',
    payload: { conf: { uuid: main }, mem: { is_group: 0 } },
  });
  // The host is still in the group when banning liu, yet the ban has to hold for the main meeting
  // as well.
  await zhao.act('PUT kickout', { persistent: 1, mems });
  expect(await liu.join(main)).toMatchObject({ result: 303012 });
});

it('simulated members choose a group, join it and return', async () => {
  // Time is advanced by hand, so the delays of the simulated members pass without real waiting.
  const time = new TestTime(Date.now());
  const chen = await Person.signIn(service, 5);
  await chen.create();
  await chen.call('POST /dev/crowd', { confid: chen.uuid, people: 4, waiting: 1, still: true });
  await chen.pushed();
  // In mode 3 members choose for themselves, so the service turns on the setting that permits this
  // before anything else is pushed.
  await chen.groups('POST set', { state: 4, mode: 3, group_num: 2 });
  expect((await chen.pushed())[0]).toMatchObject({
    event: 'conf.setting_changed',
    payload: { settings: { is_allow_group_select: 1 } },
  });
  const everybody = async () =>
    (await chen.call(`GET /cc/v1/conferences/group/info/${chen.uuid}/get?operator=${chen.memid}`)).data;
  const inside = async () =>
    (await everybody()).filter(({ is_group }: { is_group: number }) => is_group).length;
  // The three simulated seconds are enough for all four to choose a group and join it. The fifth
  // person is in the waiting room and isn't counted.
  await time.advance(3000);
  expect(await inside()).toBe(4);
  await chen.groups('POST set', { state: 1 });
  // assigns also members who haven't returned from their group yet, but not those in the waiting room
  await chen.groups('POST set', { state: 2, mode: 1 });
  // No `group_num` was sent, so there is exactly one group, and the four have to share its id.
  const [{ uuid }] = (await chen.meeting()).group.group_list_info;
  const others = (await everybody()).filter(({ memid }: { memid: string }) => memid !== chen.memid);
  expect(others.map(({ group_uuid }: { group_uuid: string }) => group_uuid)).toEqual(Array(4).fill(uuid));
  await time.advance(3000);
  expect(await inside()).toBe(0);
  const waiting = (await chen.members()).filter(({ mem_type }) => mem_type === MemType.waiting);
  expect(waiting).toMatchObject([{ group_uuid: '' }]);
});
