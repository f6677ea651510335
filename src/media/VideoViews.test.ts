import { effect, signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { TestTime } from '../core/TestTime';
import type { Consumer } from '../sfu/Consumer';
import type { Engine } from './Engine';
import { Peer } from './Peer';
import { SubscribeType } from './protocol';
import type { SignalEvents } from './SignalClient';
import { NO_RESPONSE } from './SignalSocket';
import { VideoViews } from './VideoViews';

let time: TestTime;
/** The requests to the SFU, as "method members layer". */
let sent: string[];
/** How the next requests fail. */
let failures: ('rejected' | 'noResponse')[];
const connected = signal(true);
let peers: Record<string, Peer>;
let views: VideoViews;
let events: Engine['events'];
let signalEvents: Events<Pick<SignalEvents, 'newPeer'>>;

beforeEach(() => {
  time = new TestTime();
  sent = [];
  failures = [];
  connected.value = true;
  events = new Events();
  signalEvents = new Events();
  peers = { a: new Peer('a'), b: new Peer('b') };
  const engine = {
    events,
    signal: new AbortController().signal,
    remote: { getMember: (id: string) => peers[id] },
    signalClient: {
      connected,
      events: signalEvents,
      async request(method: string, { memlist, consumerId, spatialLayer }: Record<string, unknown>) {
        const whom = memlist ?? consumerId;
        sent.push(
          [method.replace('Produce', ''), whom, spatialLayer].filter((word) => word !== undefined).join(' '),
        );
        const failure = failures.shift();
        if (failure === 'noResponse') return { ok: false, error: { code: NO_RESPONSE, reason: '' } };
        return { ok: true, value: { result: failure ? 1 : 0 } };
      },
    },
  };
  views = new VideoViews(engine as unknown as Engine, SubscribeType.camera);
});

afterEach(() => clock.use());

const show = (peerId: string, layer: 0 | 2 = 0) => {
  const page = new AbortController();
  return { shown: views.add(peerId, layer, page.signal), hide: () => page.abort() };
};
/** Waits for `ms`, and returns the requests since the last call. */
const newRequests = async (ms = 0) => {
  await time.advance(ms);
  return sent.splice(0);
};

test('subscribes once for several views of a member, and combines changes at the same time in one request', async () => {
  const page = [show('a'), show('b'), show('a')];
  expect(await page[0]?.shown).toBe(true);
  expect(await newRequests()).toEqual(['subscribe a,b 0']);
  page[0]?.hide();
  expect(await newRequests()).toEqual([]);
  for (const { hide } of page) hide();
  const next = show('b', 2);
  expect(await newRequests()).toEqual(['unsubscribe a']);
  next.hide();
  expect(await newRequests()).toEqual(['unsubscribe b']);
});

test('shows a member from inside an effect, and hides them when the effect runs again', async () => {
  const shown = signal('a');
  const stop = effect(() => {
    const { hide } = show(shown.value);
    return hide;
  });
  expect(await newRequests()).toEqual(['subscribe a 0']);
  shown.value = 'b';
  expect((await newRequests()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
  stop();
  expect(await newRequests()).toEqual(['unsubscribe b']);
});

test('subscribes to each member alone if the SFU rejects the request for all', async () => {
  failures = ['rejected', 'rejected'];
  const shown = [show('a').shown, show('b').shown];
  expect(await Promise.all(shown)).toEqual([false, true]);
  expect(await newRequests()).toEqual(['subscribe a,b 0', 'subscribe a 0', 'subscribe b 0']);
});

test('retries a rejected subscription until the SFU accepts it or the view closes', async () => {
  failures = Array(20).fill('rejected');
  const [a, b] = [show('a'), show('b')];
  expect(await newRequests()).toEqual(['subscribe a,b 0', 'subscribe a 0', 'subscribe b 0']);
  a.hide();
  await newRequests();
  failures = ['rejected', 'rejected'];
  expect(await newRequests(1000)).toEqual(['subscribe b 0', 'subscribe b 0']);
  expect(await newRequests(60_000)).toEqual(['subscribe b 0']);
  b.hide();
  expect(await newRequests(60_000)).toEqual(['unsubscribe b']);
  // a new view starts again with the shortest delay
  failures = ['rejected', 'rejected'];
  show('a');
  expect(await newRequests()).toEqual(['subscribe a 0', 'subscribe a 0']);
  expect(await newRequests(500)).toEqual(['subscribe a 0']);
});

test.each([['rejected', 'rejected'] as const, ['noResponse'] as const])(
  'subscribes again to a member after "unsubscribeProduce" failed (%s)',
  async (...results) => {
    const { hide } = show('a');
    await newRequests();
    failures = results;
    hide();
    expect(await newRequests(1000)).toEqual(['unsubscribe a', 'unsubscribe a']);
    expect(await show('a').shown).toBe(true);
    expect(await newRequests()).toEqual(['subscribe a 0']);
  },
);

test('unsubscribes when the view closes, also if the subscription got no response', async () => {
  connected.value = false;
  failures = ['noResponse'];
  const { shown, hide } = show('a');
  expect(await shown).toBe(false);
  await newRequests();
  hide();
  expect(await newRequests()).toEqual(['unsubscribe a']);
});

test('repeats failed requests after a reconnect', async () => {
  const { hide } = show('a');
  await newRequests();
  connected.value = false;
  failures = ['noResponse', 'noResponse'];
  hide();
  expect(await show('b').shown).toBe(false);
  expect((await newRequests()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
  events.emit('reconnected', { hasRejoined: false });
  expect((await newRequests()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
});

test('subscribes to a shown member again when they rejoin the media room', async () => {
  show('a');
  await newRequests();
  signalEvents.emit('newPeer', { id: 'a' });
  signalEvents.emit('newPeer', { id: 'b' });
  expect(await newRequests()).toEqual(['subscribe a 0']);
});

test('stays subscribed if a member is shown again while the SFU rejects the unsubscription', async () => {
  const { hide } = show('a');
  await newRequests();
  failures = ['rejected'];
  hide();
  await Promise.resolve();
  show('a');
  expect(await newRequests()).toEqual(['unsubscribe a', 'subscribe a 0']);
});

test('requests the layer that the largest view needs', async () => {
  const small = show('a');
  expect(await newRequests()).toEqual(['subscribe a 0']);
  peers.a!.videoConsumer.value = { id: 'c' } as Consumer;
  expect(await newRequests()).toEqual([]);
  const big = show('a', 2);
  expect(await newRequests()).toEqual(['setConsumerPreferredLayers c 2']);
  big.hide();
  expect(await newRequests()).toEqual(['setConsumerPreferredLayers c 0']);
  small.hide();
  await newRequests();
  show('b', 2);
  expect(await newRequests()).toEqual(['subscribe b 2']);
  peers.b!.videoConsumer.value = { id: 'd' } as Consumer;
  expect(await newRequests()).toEqual(['setConsumerPreferredLayers d 2']);
});

test('subscribes to layer 0 if the SFU rejects another one', async () => {
  failures = ['rejected'];
  expect(await show('a', 2).shown).toBe(true);
  expect(await newRequests()).toEqual(['subscribe a 2', 'subscribe a 0']);
  peers.a!.videoConsumer.value = { id: 'c' } as Consumer;
  expect(await newRequests()).toEqual(['setConsumerPreferredLayers c 2']);
});

test('unsubscribes from a phone while its camera is off', async () => {
  show('a');
  await newRequests();
  views.setPaused('a', true);
  expect(await newRequests()).toEqual(['unsubscribe a']);
  views.setPaused('a', false);
  expect(await newRequests()).toEqual(['subscribe a 0']);
});
