import { effect, signal } from '@preact/signals';
import { beforeEach, expect, test } from 'vitest';
import { Events } from '../core/Events';
import type { Consumer } from '../sfu/Consumer';
import type { Engine } from './Engine';
import { Peer } from './Peer';
import { SubscribeType } from './protocol';
import { VideoViews } from './VideoViews';

let asked: string[];
let refuse: number;
let peers: Record<string, Peer>;
let views: VideoViews;
let events: Events<{ reconnected: undefined }>;

beforeEach(() => {
  asked = [];
  refuse = 0;
  events = new Events();
  peers = { a: new Peer('a'), b: new Peer('b') };
  const engine = {
    events,
    signal: new AbortController().signal,
    remote: { getMember: (id: string) => peers[id] },
    signalClient: {
      async request(method: string, { memlist, consumerId, spatialLayer }: Record<string, unknown>) {
        const whom = memlist ?? consumerId;
        asked.push(
          [method.replace('Produce', ''), whom, spatialLayer].filter((word) => word !== undefined).join(' '),
        );
        return { ok: true, value: { result: refuse-- > 0 ? 1 : 0 } };
      },
    },
  };
  views = new VideoViews(engine as unknown as Engine, SubscribeType.camera);
});

const show = (peerId: string, layer: 0 | 2 = 0) => {
  const page = new AbortController();
  return { shown: views.add(peerId, layer, page.signal), hide: () => page.abort() };
};
/** What the SFU was asked since the last time. */
const heard = async () => {
  await new Promise((done) => setTimeout(done));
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

test('a refusal is asked once more and then answered', async () => {
  refuse = 1;
  expect(await show('a').shown).toBe(true);
  expect(await heard()).toEqual(['subscribe a 0', 'subscribe a 0']);
  refuse = 2;
  expect(await show('b').shown).toBe(false);
});

test('after a reconnection everything on screen is asked for again', async () => {
  const gone = show('a');
  show('b');
  await heard();
  refuse = 2;
  gone.hide();
  await heard();
  events.emit('reconnected');
  expect((await heard()).sort()).toEqual(['subscribe b 0', 'unsubscribe a']);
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
