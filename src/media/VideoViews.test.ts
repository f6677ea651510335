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
let asked: string[];
/** How the next requests fail. */
let failures: ('refused' | 'unanswered')[];
const connected = signal(true);
let peers: Record<string, Peer>;
let views: VideoViews;
let events: Events<{ reconnected: undefined }>;
let signalEvents: Events<Pick<SignalEvents, 'newPeer'>>;

beforeEach(() => {
  time = new TestTime();
  asked = [];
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
        asked.push(
          [method.replace('Produce', ''), whom, spatialLayer].filter((word) => word !== undefined).join(' '),
        );
        const failure = failures.shift();
        if (failure === 'unanswered') return { ok: false, error: { code: NO_RESPONSE, reason: '' } };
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
/** What the SFU was asked since the last time, `ms` from now. */
const heard = async (ms = 0) => {
  await time.advance(ms);
  return asked.splice(0);
};

test('views of one member share a subscription, and what changes together is asked together', async () => {
  const page = [show('a'), show('b'), show('a')];
  expect(await page[0]?.shown).toBe(true);
  expect(await heard()).toEqual(['subscribe a,b 0']);
  page[0]?.hide();
  expect(await heard()).toEqual([]);
  for (const { hide } of page) hide();
  const next = show('b', 2);
  expect(await heard()).toEqual(['unsubscribe a']);
  next.hide();
  expect(await heard()).toEqual(['unsubscribe b']);
});

test('an effect can show and hide a member', async () => {
  const shown = signal('a');
  const stop = effect(() => {
    const { hide } = show(shown.value);
    return hide;
  });
  expect(await heard()).toEqual(['subscribe a 0']);
  shown.value = 'b';
  expect((await heard()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
  stop();
  expect(await heard()).toEqual(['unsubscribe b']);
});

test('a refused list is asked for one by one, and each member judged by itself', async () => {
  failures = ['refused', 'refused'];
  const shown = [show('a').shown, show('b').shown];
  expect(await Promise.all(shown)).toEqual([false, true]);
  expect(await heard()).toEqual(['subscribe a,b 0', 'subscribe a 0', 'subscribe b 0']);
});

test('who is refused is asked for again until they come or are off the screen', async () => {
  failures = Array(20).fill('refused');
  const [a, b] = [show('a'), show('b')];
  expect(await heard()).toEqual(['subscribe a,b 0', 'subscribe a 0', 'subscribe b 0']);
  a.hide();
  await heard();
  failures = ['refused', 'refused'];
  expect(await heard(1000)).toEqual(['subscribe b 0', 'subscribe b 0']);
  expect(await heard(60_000)).toEqual(['subscribe b 0']);
  b.hide();
  expect(await heard(60_000)).toEqual(['unsubscribe b']);
  // nobody else waits for how long that took
  failures = ['refused', 'refused'];
  show('a');
  expect(await heard()).toEqual(['subscribe a 0', 'subscribe a 0']);
  expect(await heard(500)).toEqual(['subscribe a 0']);
});

test.each([['refused', 'refused'] as const, ['unanswered'] as const])(
  'whose end was %s is asked for again when shown again',
  async (...inTurn) => {
    const { hide } = show('a');
    await heard();
    failures = inTurn;
    hide();
    expect(await heard(1000)).toEqual(['unsubscribe a', 'unsubscribe a']);
    expect(await show('a').shown).toBe(true);
    expect(await heard()).toEqual(['subscribe a 0']);
  },
);

test('what got no answer may come all the same, and is ended with its view', async () => {
  connected.value = false;
  failures = ['unanswered'];
  const { shown, hide } = show('a');
  expect(await shown).toBe(false);
  await heard();
  hide();
  expect(await heard()).toEqual(['unsubscribe a']);
});

test('what was missed while the line was cut is made up for after the reconnection', async () => {
  const { hide } = show('a');
  await heard();
  connected.value = false;
  failures = ['unanswered', 'unanswered'];
  hide();
  expect(await show('b').shown).toBe(false);
  expect((await heard()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
  events.emit('reconnected');
  expect((await heard()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
});

test('subscribes to a shown member again when they rejoin the media room', async () => {
  show('a');
  await heard();
  signalEvents.emit('newPeer', { id: 'a' });
  signalEvents.emit('newPeer', { id: 'b' });
  expect(await heard()).toEqual(['subscribe a 0']);
});

test('who is shown again while the end is refused stays', async () => {
  const { hide } = show('a');
  await heard();
  failures = ['refused'];
  hide();
  await Promise.resolve();
  show('a');
  expect(await heard()).toEqual(['unsubscribe a', 'subscribe a 0']);
});

test('what comes is as fine as the largest view needs', async () => {
  const small = show('a');
  expect(await heard()).toEqual(['subscribe a 0']);
  peers.a!.videoConsumer.value = { id: 'c' } as Consumer;
  expect(await heard()).toEqual([]);
  const big = show('a', 2);
  expect(await heard()).toEqual(['setConsumerPreferredLayers c 2']);
  big.hide();
  expect(await heard()).toEqual(['setConsumerPreferredLayers c 0']);
  small.hide();
  await heard();
  show('b', 2);
  expect(await heard()).toEqual(['subscribe b 2']);
  peers.b!.videoConsumer.value = { id: 'd' } as Consumer;
  expect(await heard()).toEqual(['setConsumerPreferredLayers d 2']);
});

test('nothing is asked of a phone whose camera is off', async () => {
  show('a');
  await heard();
  views.setPaused('a', true);
  expect(await heard()).toEqual(['unsubscribe a']);
  views.setPaused('a', false);
  expect(await heard()).toEqual(['subscribe a 0']);
});
