import { afterAll, beforeAll, expect, it } from 'vitest';
import { toWire } from '../src/core/dates';
import { type Service, startService } from './Service';
import { Person } from './testing';

let service: Service;
let zhang: Person;
let li: Person;
beforeAll(async () => {
  service = await startService();
  [zhang, li] = await Person.signInAll(service, 1, 2);
});
afterAll(() => service.close());

const filter = (...and: object[]) => `filter=${encodeURIComponent(JSON.stringify({ and }))}`;

it('schedules, changes, starts and cancels meetings', async () => {
  const order = {
    theme: '评审',
    start_time: toWire(new Date(Date.now() + 3600_000)),
    duration: 1800,
    cycle_type: 1,
    cycle_info: { cycle_end: [1, 3], cycle_interval: 1, cycle_custom_type: null, cycle_custom_options: null },
  };
  const [made] = (await zhang.call('POST /cc/v1/reserve', order)).data;
  expect(made).toMatchObject({
    theme: '评审',
    status: 1,
    cycle_count: 3,
    confid: expect.stringMatching(/^\d{8}$/),
  });
  const series = async () =>
    (await zhang.call(`GET /cc/v1/reserve/cycle/${made.cycle_id}/${zhang.user.id}?status=1`)).data;
  const [, second] = await series();

  const path = `/cc/v1/reserve/${second.reserve_id}`;
  expect(await li.call(`DELETE ${path}`, {})).toMatchObject({ result: 303403 });
  await zhang.call(`PUT ${path}`, { ...order, theme: '只改这场', cycle_id: '' });
  expect((await series()).map(({ theme }: { theme: string }) => theme)).toEqual(['评审', '评审']);
  await zhang.call(`DELETE ${path}`, {});
  expect(await series()).toHaveLength(2);

  expect((await li.join(made.confid)).result).toBe(303003);
  expect(
    (await zhang.enter('POST /cc/v1/conferences/reserve', { reserve_id: made.reserve_id })).data[0],
  ).toMatchObject({
    conf: { uuid: made.uuid, theme: '评审' },
    join_param: { join_type: 1 },
  });
  const again = await zhang.call('POST /cc/v1/conferences/reserve', { reserve_id: made.reserve_id });
  expect(again.data).toEqual([{ confid: made.confid }]);
  const list = (await zhang.call('GET /cc/v1/reserve/list?operator=1&page_size=50&page_index=1')).data;
  const rows = list.flatMap((day: { list: object[] }) => day.list);
  expect(rows.find(({ uuid }: { uuid: string }) => uuid === made.uuid)).toMatchObject({ status: 2 });
  await zhang.act('POST dismiss');
  await zhang.call(`DELETE /cc/v1/reserve/${made.reserve_id}`, { cycle_id: made.cycle_id });
  expect(await series()).toEqual([]);
});

it('removes a reservation after its meeting, but not if the meeting ended before the scheduled time', async () => {
  const planned = async (minutes: number) => {
    const start_time = toWire(new Date(Date.now() + minutes * 60_000));
    return (await zhang.call('POST /cc/v1/reserve', { start_time, duration: 1800 })).data[0];
  };
  const hold = async ({ reserve_id }: { reserve_id: string }) => {
    await zhang.enter('POST /cc/v1/conferences/reserve', { reserve_id });
    await zhang.act('POST dismiss');
  };
  const [tried, held] = [await planned(7 * 24 * 60), await planned(-1)];
  for (const one of [tried, held]) await hold(one);
  expect(await li.join('', { uuid: tried.uuid })).toMatchObject({ result: 303003 });
  expect(await li.join('', { uuid: held.uuid })).toMatchObject({ result: 303001 });
  const history = await zhang.call('GET /psc/v1/query/meeting/history?pageindex=1&rowcount=2');
  const ids = history.data.map(({ uuid }: { uuid: string }) => uuid);
  expect(ids).toEqual([held.uuid, expect.any(String)]);
  expect(ids[1]).not.toBe(tried.uuid);
});

it('changes a series without restoring meetings that were cancelled or changed separately', async () => {
  const start = Date.now() + 24 * 3600_000;
  const order = {
    start_time: toWire(new Date(start)),
    duration: 1800,
    cycle_type: 1,
    cycle_info: { cycle_end: [1, 6] },
  };
  const [made] = (await zhang.call('POST /cc/v1/reserve', order)).data;
  const series = async () =>
    (await zhang.call(`GET /cc/v1/reserve/cycle/${made.cycle_id}/${zhang.user.id}`)).data;
  const [, second, , fourth] = await series();
  await zhang.call(`DELETE /cc/v1/reserve/${second.reserve_id}`, {});
  await zhang.call(`PUT /cc/v1/reserve/${fourth.reserve_id}`, { ...order, cycle_id: '', cycle_type: 0 });
  const ids = (await series()).map(({ reserve_id }: { reserve_id: string }) => reserve_id);
  for (const theme of ['晨会', '早会']) {
    await zhang.call(`PUT /cc/v1/reserve/${made.reserve_id}`, { ...order, theme, cycle_id: made.cycle_id });
    const days = [0, 2, 4, 5].map((days) => toWire(new Date(start + days * 24 * 3600_000)));
    const planned = days.map((start_time, at) => ({ theme, start_time, reserve_id: ids[at] }));
    expect(await series()).toMatchObject(planned);
  }
  // another device still shows the form of the series, and saves it after the meeting has left the series
  await zhang.call(`PUT /cc/v1/reserve/${made.reserve_id}`, { ...order, cycle_id: '', cycle_type: 0 });
  const whole = { ...order, cycle_id: made.cycle_id };
  expect(await zhang.call(`PUT /cc/v1/reserve/${made.reserve_id}`, whole)).toMatchObject({ result: 303061 });
  expect(await series()).toHaveLength(3);
});

it('stores the attendance, minutes and recordings of a meeting', async () => {
  const page = await zhang.call('GET /psc/v1/query/meeting/history?pageindex=2&rowcount=30');
  expect(page).toMatchObject({ totalpages: 2, pageindex: 2 });
  const log = await zhang.call(
    `GET /mtc/v1/conflogs?${filter({ cloudrecord: '1', userid: 'x' })}&rowcount=500`,
  );
  const [past] = log.data;
  expect(past).toMatchObject({ isrecord: '1', starttime: expect.stringMatching(/^\d{4}-/) });
  const stays = await zhang.call(
    `GET /psc/v1/query/meeting/history/member?${filter({ conf_uuid: past.seqid, mem_type: 1 })}`,
  );
  expect(stays.data[0]).toMatchObject({
    username: '张三',
    join_time: expect.any(Number),
    left_time: expect.any(Number),
  });
  const minutes = { confseqid: past.seqid, summary: '{}' };
  expect(await zhang.call('PUT /mtc/v1/confsummarys', minutes)).toMatchObject({ result: 0 });
  expect(await li.call('PUT /mtc/v1/confsummarys', minutes)).toMatchObject({ result: 303403 });

  const files = (await zhang.call(`GET /mtc/v1/confreocordlogs?${filter({ confseqid: past.seqid })}`)).data;
  expect(files).toMatchObject([{ filetype: 'mp4' }, { filetype: 'mp3' }, { filetype: 'wav' }]);
  const absent = await Person.signIn(service, 4);
  for (const { filepath } of files) {
    const get = (headers: Record<string, string>) => fetch(`${service.url}/stm/v1${filepath}`, { headers });
    expect((await get({})).status).toBe(401);
    expect((await get({ cookie: `sessionid=${absent.token}` })).status).toBe(404);
    const cookie = `sessionid=${zhang.user.token}`;
    const all = await (await get({ cookie })).arrayBuffer();
    const part = await get({ cookie, range: 'bytes=100-199' });
    expect(part.status).toBe(206);
    expect(Buffer.from(await part.arrayBuffer())).toEqual(Buffer.from(all, 100, 100));
  }
});

it('stores roll calls, settings, templates and meetings of the host app', async () => {
  const task = { ctype: 0, timing: 300, extends: [{ text: '姓名', value: '' }] };
  const [{ id }] = (await zhang.call('POST /khm/v1/signm/', task)).data;
  await zhang.call('PUT /khm/v1/signm/', { ...task, mid: id, timing: 0 });
  const read = await li.call(`GET /khm/v1/signm?${filter({ mid: id }, { userid: '2' })}`);
  expect(read.data).toMatchObject({ id, timing: '0', state: '0', issign: '0', extends: task.extends });
  await zhang.call('POST /dev/answers', { people: 4, viewers: 2 });
  const answers = await zhang.call(`GET /khm/v1/signresult?${filter({ mid: id })}`);
  expect(answers).toMatchObject({ totalelements: 4, data: { live_user: [] } }); // this roll call isn't for viewers
  expect(await li.call('PUT /mtc/v1/confsigninends', { signinid: id })).toMatchObject({ result: 303403 });
  await zhang.call('PUT /mtc/v1/confsigninends', { signinid: id });
  expect((await zhang.call(`GET /khm/v1/signm/${id}`)).data.state).toBe('1');
  const { data } = await zhang.call(`GET /khm/v1/signresult?${filter({ mid: 'sample-sign-in' })}`);
  expect(data.normal_user[0]).toMatchObject({
    username: '张三',
    extends: [{ text: '姓名', value: '张三' }, {}, {}],
  });

  const uc = [{ cid: 27, userid: String(zhang.user.id), configvalue: '1' }];
  await zhang.call('POST /psc/v1/writemeetinguserconfig', { uc });
  const [{ cc }] = (await zhang.call('GET /psc/v1/querymeetingconfigbytype?type=1')).data;
  expect(cc.find((item: { id: number }) => item.id === 27)).toMatchObject({
    defaultvalue: '0',
    userconfigvalue: '1',
  });

  const [template] = (await zhang.call(`GET /sso/v1/rule?${filter({ userid: '1' })}&rowcount=5000`)).data;
  const any = encodeURIComponent(JSON.stringify({ or: [{ ruleid: String(template.id) }] }));
  expect((await zhang.call(`GET /sso/v1/ruledetails?filter=${any}`)).data).toHaveLength(3);

  const [meeting] = (await li.call(`GET /mtc/v1/conferences?${filter({ confid: '20000001' })}`)).data;
  expect(meeting).toMatchObject({ isgroup: '1', theme: '新员工培训' });
  const own = { confid: '20000001', memid: `m${li.user.id}` };
  await zhang.call('PUT /mta/v1/liveservermemberincomings', own);
  expect(await li.call('PUT /mtc/v1/memberincomings', { confid: own.confid })).toMatchObject({
    result: 0,
    memid: own.memid,
    zoomkey: expect.any(String),
  });
  expect(await li.call('PUT /mta/v1/handsup', own)).toMatchObject({ result: 0 });
  expect(await zhang.call('PUT /mta/v1/handsdown', own)).toMatchObject({ result: 303403 });
  const viewer = { confid: '90000002', memid: 'v1' };
  expect(await li.call('PUT /mta/v1/handsup', viewer)).toMatchObject({ result: 303404 });
  await li.call('PUT /mta/v1/liveservermemberincomings', viewer);
  expect(await li.call('PUT /mta/v1/handsup', viewer)).toMatchObject({ result: 0 });
});
