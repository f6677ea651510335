import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Service, startService } from './Service';
import { Person } from './testing';

let service: Service;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

it('lets two people meet, and tells one when the other comes and goes', async () => {
  const [zhang, li] = await Promise.all([Person.signIn(service, 1), Person.signIn(service, 2)]);
  const { data } = await zhang.join('10000001');
  expect(data[0]).toMatchObject({
    conf: { confid: '10000001', settings: { is_allow_join_before_host: 2, share_priviledge_type: 3 } },
    mem: { username: '张三', mem_type: 1, role: 1 },
    join_param: { join_type: 0, is_audio_off: 0, is_video_off: 0, zone_url: service.url },
  });

  await li.join('10000001', { username: '小李' });
  const joined = await zhang.event('user.joined');
  expect(await zhang.event('user.joined')).toMatchObject({
    uuid: zhang.uuid,
    mem_seq: joined.mem_seq! + 2, // the creator became host in between
    payload: { memlist: [{ memid: li.memid, username: '小李', role: 3 }] },
  });
  const { wss_url } = (
    await li.call('POST /zc/v1/join-conference', { conf_type: 1, memid: li.memid, uuid: li.uuid })
  ).data[0];
  expect(wss_url).toMatch(/^ws:/);

  li.socket.close(1001);
  expect(await zhang.event('user.left')).toMatchObject({ payload: { memlist: [{ memid: li.memid }] } });

  expect(
    await zhang.call(`POST /cc/v1/conferences/${zhang.uuid}/dismiss`, { operator: zhang.memid }),
  ).toMatchObject({ result: 0 });
  await zhang.event('conf.ended');
  expect((await li.join('10000001')).result).toBe(0);
});

it('asks for the password', async () => {
  const wang = await Person.signIn(service, 3);
  expect(await wang.join('10000002')).toMatchObject({ result: 303009 });
  expect(await wang.join('10000002', { password: '1' })).toMatchObject({ result: 303010 });
  expect(await wang.join('10000002', { password: '123456' })).toMatchObject({ result: 0 });
  expect(await wang.join('99999999')).toMatchObject({ result: 303001 });
});
