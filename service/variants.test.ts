import { once } from 'node:events';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { MemType, Transfer } from '../src/api/records/member';
import { LeaveType, offStatus, SubscribeType } from '../src/media/protocol';
import { startService } from './Service';
import { connect, publication } from './sfu/testing';
import { dev, Person } from './testing';
import { type Variant, variantDescriptions } from './variants';

const service = await startService();
afterAll(() => service.close());
let zhang: Person;
let li: Person;
let wang: Person;

/** `zhang` is the host, `li` an attendee, and `wang` is in the waiting room. */
beforeEach(async () => {
  [zhang, li, wang] = await Person.signInAll(service, 1, 2, 3);
  await zhang.create();
  await li.join(zhang.uuid);
  await zhang.act('PUT settings', { is_enable_waiting_room: 1 });
  await wang.join(zhang.uuid);
  for (const person of [zhang, li, wang]) await person.pushed();
});

const mems = ({ memid }: Person) => [{ memid }];
const admit = () => zhang.act('PUT transfer-room', { action: Transfer.intoMeeting, mems: mems(wang) });
const mute = () => zhang.act('PUT mute', { mute: 1, mems: mems(li) });
const isListed = async ({ memid }: Person) => (await zhang.members()).some((one) => one.memid === memid);

/** Joins the media room with a new connection to the SFU. */
async function joinMediaRoom(person: Person) {
  const [address = ''] = (await person.mediaAddress()).split('/?');
  const ask = connect(address, person.uuid, person.memid);
  const joined = await ask('join', { displayName: '', device: { name: '' }, appData: {} });
  const publish = async (kind: 'audio' | 'video', appData: object) => {
    const { id } = (await ask('createWebRtcTransport', { producing: true })).data;
    return (await ask('produce', publication(id, kind, 1, appData))).data.id;
  };
  return { ask, joined, publish };
}

/** Returns the methods of the messages that the SFU sends before it responds to a request. */
async function methodsUntilResponse(ask: ReturnType<typeof connect>) {
  const methods: string[] = [];
  for (;;) {
    const { method } = await ask('getRouterRtpCapabilities');
    if (!method) return methods;
    methods.push(method);
  }
}

async function openPushConnection({ user, token }: Person) {
  const line = new WebSocket(`${service.url.replace('http', 'ws')}/wss?token=${token}&userid=${user.id}`);
  await once(line, 'open');
  return line;
}

const START = '2099-01-05 09:00:00';
const plan = { start_time: START, duration: 1800 };
const RULE = { cycle_type: 1, cycle_info: { cycle_end: [1, 3] } };

/** Schedules a meeting, changes or cancels it, and returns its id before and after. */
async function idsAfter(change: 'PUT' | 'DELETE', more: object = {}) {
  const [{ reserve_id, cycle_id }] = (await zhang.call('POST /cc/v1/reserve', { ...plan, ...more })).data;
  await zhang.call(`${change} /cc/v1/reserve/${reserve_id}`, change === 'PUT' ? plan : {});
  const days: { list: { reserve_id: string; cycle_id: string; start_time: string }[] }[] = (
    await zhang.call('GET /cc/v1/reserve/list')
  ).data;
  const next = days
    .flatMap(({ list }) => list)
    .find((one) => one.start_time >= START && one.cycle_id === cycle_id);
  await zhang.call(`DELETE /cc/v1/reserve/${next?.reserve_id}`, { cycle_id });
  return [reserve_id, next?.reserve_id];
}

/** For each variant, what a client can observe, the normal result, and the result with the variant. */
const checks: Record<Variant, [() => Promise<unknown>, normal: unknown, changed: unknown]> = {
  latestJoinOnly: [
    async () => {
      const line = await openPushConnection(li);
      line.send(JSON.stringify({ touuid: li.uuid, tomemid: li.memid, tomemtype: 1, minfo: 'join' }));
      line.ping();
      await once(line, 'pong');
      await mute();
      return (await li.pushed()).length;
    },
    1,
    0,
  ],
  oneConnection: [
    async () => {
      const heard = Promise.race(
        ['message', 'close'].map(async (what) => {
          await once(li.socket, what);
          return what;
        }),
      );
      await openPushConnection(li);
      await mute();
      return heard;
    },
    'message',
    'close',
  ],
  finalLeave: [
    async () => {
      li.notice('leave');
      await li.pushed();
      return isListed(li);
    },
    true,
    false,
  ],
  emptyUuid: [async () => (await mute()) && (await li.pushed())[0]?.uuid === li.uuid, true, false],
  sharedSid: [
    async () => {
      for (let count = 0; count < 2; count++) await mute();
      return new Set((await li.pushed()).map(({ sid }) => sid)).size;
    },
    2,
    1,
  ],
  allSettings: [
    async () => {
      await zhang.act('PUT settings', { is_lock: 1 });
      return JSON.stringify(await li.pushed()).includes('is_mute_all');
    },
    false,
    true,
  ],
  changedChatText: [
    async () => {
      await zhang.act('POST chat', { msg_to_type: 1, content: { msg: '你好' } });
      return JSON.stringify(await li.pushed()).includes('"你好"');
    },
    true,
    false,
  ],
  newMemid: [
    async () => {
      await admit();
      return isListed(wang);
    },
    true,
    false,
  ],
  unlistedWaiting: [async () => (await wang.members()).length, 1, 0],
  lateWaiting: [
    async () => {
      const before = (await wang.members()).length;
      wang.notice('join', MemType.waiting);
      await wang.pushed();
      return [before, (await wang.members()).length];
    },
    [1, 1],
    [0, 1],
  ],
  ownLeaving: [
    async () => {
      await zhang.act('PUT transfer-room', { action: Transfer.intoWaitingRoom, mems: mems(li) });
      return (await li.pushed())[0]?.event;
    },
    'require.join_waiting_room',
    'user.left',
  ],
  shortMemberToken: [
    async () => {
      await zhang.act('PUT kickout', { persistent: 0, mems: mems(li) });
      return (await li.call(`GET /cc/v1/conferences/${li.uuid}`)).result;
    },
    0,
    401,
  ],
  endedShare: [
    async () => {
      for (const person of [li, zhang])
        await (await joinMediaRoom(person)).publish('video', {
          share: true,
          mediaStatus: { share_type: 2, share_status: 1 },
        });
      return (await li.pushed()).at(-1)?.event;
    },
    'require.stop_share',
    'user.share_stoped',
  ],
  shortSignIn: [
    async () => {
      const zhao = await Person.signIn(service, 4);
      const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 130_000);
      const reply = zhao.call('GET /psc/v1/query/ability/info');
      return (await reply.finally(() => later.mockRestore())).result;
    },
    0,
    711100,
  ],
  finalMediaLeave: [
    async () => {
      await (await joinMediaRoom(li)).ask('leave', { status: LeaveType.betweenGroups });
      return isListed(li);
    },
    true,
    false,
  ],
  exclusivePeer: [
    async () => (await joinMediaRoom(li)) && 'ok' in (await joinMediaRoom(li)).joined,
    true,
    false,
  ],
  latePeerClosed: [
    async () => {
      await joinMediaRoom(li);
      const { ask } = await joinMediaRoom(zhang);
      await joinMediaRoom(li);
      return (await ask('getRouterRtpCapabilities')).method;
    },
    'peerClosed',
    'newPeer',
  ],
  lostSubscriptions: [
    async () => {
      await joinMediaRoom(li);
      const { ask } = await joinMediaRoom(zhang);
      await ask('createWebRtcTransport', { producing: false });
      const camera = { subscribeType: SubscribeType.camera, memlist: [li.memid], spatialLayer: 0 };
      await ask('subscribeProduce', camera);
      const { publish } = await joinMediaRoom(li);
      await publish('video', {});
      await isListed(li);
      return (await methodsUntilResponse(ask)).includes('newConsumer');
    },
    true,
    false,
  ],
  finalOffers: [
    async () => {
      const [address = ''] = (await li.mediaAddress()).split('/?');
      const ask = connect(address, li.uuid, li.memid);
      await ask('join', { displayName: '', device: { name: '' }, appData: {} });
      await ask('createWebRtcTransport', { producing: false });
      await (await joinMediaRoom(zhang)).publish('audio', {});
      while ((await ask('getRouterRtpCapabilities')).method !== 'newConsumer');
      const told = await methodsUntilResponse(connect(address, li.uuid, li.memid));
      return told.includes('consumerClosed');
    },
    true,
    false,
  ],
  reusedStreamIds: [
    async () => {
      const { ask } = await joinMediaRoom(li);
      await ask('createWebRtcTransport', { producing: false });
      const { publish, ask: askZhang } = await joinMediaRoom(zhang);
      const nextMid = async () => {
        const producerId = await publish('audio', {});
        for (;;) {
          const { method, data } = await ask('getRouterRtpCapabilities');
          if (method !== 'newConsumer') continue;
          await askZhang('closeProducer', { producerId, appData: { mediaStatus: offStatus.mic } });
          return data.rtpParameters.mid;
        }
      };
      const first = await nextMid();
      return (await nextMid()) === first;
    },
    false,
    true,
  ],
  pausedMicrophones: [
    async () => {
      const { ask, publish } = await joinMediaRoom(li);
      const producerId = await publish('audio', {});
      return 'ok' in (await ask('closeProducer', { producerId, appData: { mediaStatus: offStatus.mic } }));
    },
    true,
    false,
  ],
  lateLists: [
    async () => {
      const [{ reserve_id }] = (await zhang.call('POST /cc/v1/reserve', plan)).data;
      const list = JSON.stringify(await zhang.call('GET /cc/v1/reserve/list'));
      await zhang.call(`DELETE /cc/v1/reserve/${reserve_id}`, {});
      return list.includes(reserve_id);
    },
    true,
    false,
  ],
  reversedSeries: [
    async () => {
      const [{ reserve_id, cycle_id }] = (await zhang.call('POST /cc/v1/reserve', { ...plan, ...RULE })).data;
      const series = (await zhang.call(`GET /cc/v1/reserve/cycle/${cycle_id}/${zhang.user.id}`)).data;
      await zhang.call(`DELETE /cc/v1/reserve/${reserve_id}`, { cycle_id });
      return series[0].start_time;
    },
    START,
    '2099-01-07 09:00:00',
  ],
  reusedReserveId: [
    async () => {
      const [before, after] = await idsAfter('DELETE', RULE);
      return before === after;
    },
    false,
    true,
  ],
  newReserveId: [
    async () => {
      const [before, after] = await idsAfter('PUT');
      return before === after;
    },
    true,
    false,
  ],
  noStartTime: [
    async () => {
      const settings = { is_allow_join_before_host: 0 };
      const [{ confid }] = (await zhang.call('POST /cc/v1/reserve', { ...plan, settings })).data;
      return 'start_time' in (await li.join(confid)).data[0].conf;
    },
    true,
    false,
  ],
  otherCodes: [
    async () => (await li.act('PUT kickout', { persistent: 0, mems: mems(zhang) })).result,
    303403,
    304403,
  ],
  sparseRecords: [async () => (await zhang.members())[0]?.left_time, 0, undefined],
};

const names = Object.keys(variantDescriptions) as Variant[];
const setVariants = (variants: Variant[]) => dev(service, 'variants', { variants });

test.each(names)('behaves normally without the variant %s', async (variant) => {
  const [check, normal] = checks[variant];
  expect(await check()).toEqual(normal);
});

test.each(names)('behaves differently with the variant %s', async (variant) => {
  const [check, , changed] = checks[variant];
  await setVariants([variant]);
  const result = await check().finally(() => setVariants([]));
  expect(result).toEqual(changed);
});

test.each(['finalLeave', 'finalMediaLeave'] as const)(
  'with the variant %s, adds a removed member again when they send a join request',
  async (variant) => {
    await setVariants([variant]);
    await checks[variant][0]().finally(() => setVariants([]));
    const { uuid, memid } = li;
    await li.enter('POST /cc/v1/conferences/join', { uuid, memid });
    expect(li.memid).toBe(memid);
    expect(await isListed(li)).toBe(true);
  },
);
