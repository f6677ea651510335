import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Service, startService } from '../Service';
import { Person } from '../testing';

let service: Service;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

it('pushes to a member when another one joins and leaves', async () => {
  const [zhang, li] = await Person.signInAll(service, 1, 2);
  const { data } = await zhang.join('10000001');
  expect(data[0]).toMatchObject({
    conf: { confid: '10000001', settings: { is_allow_join_before_host: 2, share_priviledge_type: 3 } },
    mem: { username: '张三', mem_type: 1, role: 1 },
    join_param: { join_type: 0, is_audio_off: 0, is_video_off: 0, zone_url: service.url },
  });
  expect(await zhang.pushed()).toMatchObject([
    { event: 'user.joined', mem_seq: 1 },
    { event: 'user.role_changed', mem_seq: 2 },
  ]);

  await li.join('10000001', { username: '小李' });
  expect(await zhang.pushed()).toMatchObject([
    {
      event: 'user.joined',
      uuid: zhang.uuid,
      mem_seq: 3,
      payload: { memlist: [{ memid: li.memid, username: '小李', role: 3 }] },
    },
  ]);
  const zone = { conf_type: 1, memid: li.memid, uuid: li.uuid };
  expect((await li.call('POST /zc/v1/join-conference', zone)).data[0].wss_url).toMatch(/^ws:/);
  expect(await zhang.call('POST /zc/v1/join-conference', zone)).toMatchObject({ result: 303403 });

  li.socket.close(1001);
  await expect
    .poll(() => zhang.pushed())
    .toMatchObject([{ event: 'user.left', payload: { memlist: [{ memid: li.memid }] } }]);

  expect(await zhang.act('POST dismiss')).toMatchObject({ result: 0 });
  expect(await zhang.pushed()).toMatchObject([{ event: 'conf.ended' }]);
  expect((await li.join('10000001')).result).toBe(0);
});

it('rejects a join without the password', async () => {
  const wang = await Person.signIn(service, 3);
  expect(await wang.join('10000002')).toMatchObject({ result: 303009 });
  expect(await wang.join('10000002', { password: '1' })).toMatchObject({ result: 303010 });
  expect(await wang.join('10000002', { password: '123456' })).toMatchObject({ result: 0 });
  expect(await wang.join('99999999')).toMatchObject({ result: 303001 });
  const creator = await Person.signIn(service, 1);
  expect(await creator.join('10000002')).toMatchObject({ result: 0 });
});

it('makes another member host when the host leaves, and ends the meeting when all have left', async () => {
  const [zhang, li, wang] = await Person.signInAll(service, 1, 2, 3);
  await zhang.create({ theme: '临时会议' });
  for (const person of [li, wang]) await person.join(zhang.uuid);
  await zhang.act('PUT cohost', { mem: { memid: wang.memid }, action: 1 });
  await li.pushed();

  zhang.socket.close(1001);
  await expect
    .poll(() => li.pushed())
    .toMatchObject([
      { event: 'user.left' },
      { event: 'user.role_changed', payload: { memlist: [{ memid: wang.memid, role: 1 }] } },
    ]);
  for (const person of [li, wang]) person.socket.close(1001);
  const chen = await Person.signIn(service, 5);
  await expect.poll(() => chen.join(zhang.uuid)).toMatchObject({ result: 303001 });
  const history = await chen.call('GET /psc/v1/query/meeting/history?theme=临时');
  expect(history).toMatchObject({ data: [], totalelements: 0 });
});

it('keeps members in the waiting room until they are admitted, with the same memid', async () => {
  const [zhang, li] = await Person.signInAll(service, 1, 2);
  await zhang.create({ settings: { is_enable_waiting_room: 1 } });
  const entry = await li.join(zhang.uuid);
  expect(entry.data[0]).toMatchObject({ mem: { mem_type: 3 }, join_param: { join_type: 2 } });
  const zone = { conf_type: 1, memid: li.memid, uuid: li.uuid };
  expect(await li.call('POST /zc/v1/join-conference', zone)).toMatchObject({ result: 303403 });
  const missed = encodeURIComponent(JSON.stringify({ and: [{ 'content.seq': '+0' }, { conf: li.uuid }] }));
  expect(await li.call(`GET /cc/v1/msg?filter=${missed}&sort=content.seq`)).toMatchObject({ result: 303403 });
  await zhang.pushed();

  await zhang.act('PUT transfer-room', { action: 1, mems: [{ memid: li.memid }] });
  expect(await zhang.pushed()).toMatchObject([
    { event: 'user.left_waiting_room', payload: { memlist: [{ memid: li.memid }] } },
    { event: 'user.joined', payload: { memlist: [{ memid: li.memid, mem_type: 1, username: '李四' }] } },
  ]);
  const [, admitted] = await li.pushed();
  expect(admitted).toMatchObject({
    event: 'require.join_meeting',
    payload: { conf: { uuid: li.uuid }, mem: { memid: li.memid }, join_param: { join_type: 0 } },
  });
  expect((await li.call('POST /zc/v1/join-conference', zone)).result).toBe(0);

  await zhang.act('PUT transfer-room', { action: 2, mems: [{ memid: li.memid }] });
  await zhang.act('POST dismiss');
  const meant = encodeURIComponent(JSON.stringify({ and: [{ conf_uuid: zhang.uuid }] }));
  const stays = await zhang.call(`GET /psc/v1/query/meeting/history/member?filter=${meant}`);
  expect(stays.data).toMatchObject([{ username: '李四' }, { username: '张三' }]);
});

it('returns the push messages that a client has missed', async () => {
  const zhang = await Person.signIn(service, 1);
  await zhang.create();
  for (const is_lock of [1, 0, 1]) await zhang.act('PUT settings', { is_lock });
  const filter = encodeURIComponent(JSON.stringify({ and: [{ 'content.seq': '+1' }, { conf: zhang.uuid }] }));
  const missed = await zhang.call(`GET /cc/v1/msg?filter=${filter}&sort=content.seq`);
  expect(missed.data).toMatchObject([
    { content: { event: 'conf.setting_changed', seq: 2, payload: { settings: { is_lock: 0 } } } },
    { content: { seq: 3 } },
  ]);
  expect((await zhang.meeting()).conf_seq).toBe(3);
});

it('lets members rejoin a locked meeting, and rejects the meeting number of another user', async () => {
  const [zhang, li, wang] = await Person.signInAll(service, 1, 2, 3);
  const confid = String(zhang.user.meetingid);
  expect(await li.create({ confid })).toMatchObject({ result: 303403 });
  await zhang.create({ confid });
  await li.join(confid);
  await zhang.act('PUT settings', { is_lock: 1 });
  expect(await wang.join(confid)).toMatchObject({ result: 303011 });
  expect(await li.join(confid)).toMatchObject({ result: 0 });
});
