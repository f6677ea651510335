import { afterAll, beforeAll, expect, it } from 'vitest';
import { SharePrivilege } from '../src/api/records/meeting';
import { DeviceType } from '../src/api/records/member';
import { clock } from '../src/core/clock';
import { toWire } from '../src/core/dates';
import { TestTime } from '../src/core/TestTime';
import { type Service, startService } from './Service';
import { connect, publication } from './sfu/testing';
import { Person } from './testing';

const time = new TestTime(Date.now());
let service: Service;
let zhang: Person;
let li: Person;
beforeAll(async () => {
  service = await startService();
  [zhang, li] = await Person.signInAll(service, 1, 2);
  for (const person of [zhang, li]) await person.join('10000001');
});
afterAll(async () => {
  await service.close();
  clock.use();
});

it('rejects audio and shares that the host has forbidden, and closes the media of a member who moves to the waiting room', async () => {
  const room = { memid: li.memid, uuid: li.uuid, conf_type: 1 };
  const askForAddress = () => li.call('POST /zc/v1/join-conference', room);
  const [{ wss_url }] = (await askForAddress()).data;
  const ask = connect(wss_url, li.uuid, li.memid);
  const { id } = (await ask('createWebRtcTransport', { producing: true })).data;
  let ssrc = 0;
  const may = async (what: 'speak' | 'share') => {
    const [kind, appData] =
      what === 'speak' ? (['audio', {}] as const) : (['video', { share: true }] as const);
    return 'ok' in (await ask('produce', publication(id, kind, ++ssrc, appData)));
  };
  const mems = [{ memid: li.memid }];
  const muteAll = (mute: number) => zhang.act('PUT mute-all', { mute, is_allow_unmute_self: 0 });
  const letShare = (share_priviledge_type: SharePrivilege) =>
    zhang.act('PUT settings', { share_priviledge_type });

  for (const [wish, what, follows] of [
    [() => muteAll(1), 'speak', false],
    [() => zhang.act('PUT mute', { mute: 0, mems }), 'speak', true],
    [() => zhang.act('PUT mute', { mute: 1, mems }), 'speak', false],
    [() => muteAll(0), 'speak', true],
    [() => letShare(SharePrivilege.onlyHost), 'share', false],
    [() => letShare(SharePrivilege.allTakeOver), 'share', true],
    [() => zhang.act('PUT transfer-room', { action: 2, mems }), 'speak', false],
  ] as const) {
    await wish();
    expect(await may(what), String(wish)).toBe(follows);
  }
  expect((await askForAddress()).data).toEqual([]);
  await time.advance(3000);
  expect(await connect(wss_url, li.uuid, li.memid)('getRouterRtpCapabilities')).toMatchObject({
    method: 'conferenceReleased',
  });
});

it('announces a phone member through the SFU', async () => {
  const ask = connect((await zhang.mediaAddress()).split('/?')[0]!, zhang.uuid, zhang.memid);
  const join = { displayName: '', device: { name: '' }, appData: {} };
  expect(await ask('join', join)).toMatchObject({ ok: true });
  const data = [{ username: '', usertel: '13800000003' }];
  const call = { uuid: zhang.uuid, operator: zhang.memid, data };
  expect(await zhang.call('POST /cc/v1/conferences/invite-tel', call)).toMatchObject({ result: 0 });
  await time.advance(3000);
  const phone = (await zhang.members()).find(
    ({ mem_device_type }) => mem_device_type === DeviceType.phoneWithVideo,
  );
  expect(await ask('getRouterRtpCapabilities')).toMatchObject({
    method: 'newPhone',
    data: { memid: phone!.memid },
  });
});

it('the time limit of the first run does not end a scheduled meeting that was started again', async () => {
  const hour = 3600_000;
  const order = { start_time: toWire(new Date(time.now() + 100 * hour)), duration: 1800 };
  const [{ reserve_id }] = (await zhang.call('POST /cc/v1/reserve', order)).data;
  const start = () => zhang.enter('POST /cc/v1/conferences/reserve', { reserve_id });
  await start();
  await time.advance(hour);
  await zhang.act('POST dismiss');
  await start();
  const { memid, uuid } = zhang;
  await time.advance(23 * hour);
  const { data } = await zhang.call('POST /zc/v1/join-conference', { memid, uuid, conf_type: 1 });
  const ask = connect(data[0].wss_url, uuid, memid);
  expect(await ask('getRouterRtpCapabilities')).toMatchObject({ ok: true });
  await time.advance(hour);
  expect(await zhang.call(`GET /cc/v1/conferences/${uuid}`)).toMatchObject({ data: [{ status: 0 }] });
});
