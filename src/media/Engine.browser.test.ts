import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { Engine, type JoinMeetingOptions } from './Engine';
import type { Peer } from './Peer';
import { RoomClientRepository } from './RoomClientRepository';

let port: number;
let rooms: RoomClientRepository[] = [];
let captured: MediaStreamTrack[] = [];

beforeEach(async () => {
  port = await commands.startSfu();
  const { mediaDevices } = navigator;
  const capture = mediaDevices.getUserMedia.bind(mediaDevices);
  const record = async (constraints?: MediaStreamConstraints) => {
    const stream = await capture(constraints);
    captured.push(...stream.getTracks());
    return stream;
  };
  vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(record);
  vi.spyOn(WebSocket.prototype, 'send');
  /** A real one asks for a click first. */
  vi.spyOn(mediaDevices, 'getDisplayMedia').mockImplementation(() => record({ video: true }));
});

afterEach(async () => {
  clock.use();
  for (const { engine } of rooms) engine.leave(2);
  await patiently(() => expect(live()).toEqual([]));
  rooms = [];
  captured = [];
  vi.restoreAllMocks();
  await commands.stopSfu(port);
});

const live = () => captured.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind);

async function enter(name: string, options: Partial<JoinMeetingOptions> = {}) {
  const room = new RoomClientRepository(new Engine());
  room.engine.remote.isShown.value = true;
  rooms.push(room);
  const address = await commands.sfuAddress(port, 'room', name);
  await room.engine.connect(address, { displayName: name, microphoneOn: false, cameraOn: false, ...options });
  return room;
}

function cutLine(name: string) {
  for (const socket of vi.mocked(WebSocket.prototype.send).mock.contexts as WebSocket[]) {
    if (socket.url.includes(`peerId=${name}`)) socket.close();
  }
}

/** Pictures decoded, or the energy of the sound heard. */
async function received(peer: Peer, kind: 'audio' | 'video' | 'screen'): Promise<number> {
  const stats = [...((await peer[`${kind}Consumer`].value?.getStats()) ?? new Map()).values()];
  const { framesDecoded, totalAudioEnergy } = stats.find(({ type }) => type === 'inbound-rtp') ?? {};
  return framesDecoded ?? totalAudioEnergy ?? 0;
}

async function arrives(peer: Peer, kind: 'audio' | 'video' | 'screen') {
  const before = await received(peer, kind);
  await patiently(async () => expect(await received(peer, kind)).toBeGreaterThan(before));
}

const patiently = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 50 });

test('three members see and hear each other, and get no pictures that nobody looks at', async () => {
  const on = { microphoneOn: true, cameraOn: true };
  const [zhang, li, wang] = await Promise.all([enter('zhang', on), enter('li', on), enter('wang', on)]);
  const looking = new AbortController();
  const sees = async (room: RoomClientRepository, name: string) => {
    expect(await room.cameraViews.add(name, 0, looking.signal)).toBe(true);
    await Promise.all([arrives(room.getMember(name), 'video'), arrives(room.getMember(name), 'audio')]);
  };
  await Promise.all([
    ...[sees(zhang, 'li'), sees(zhang, 'wang')],
    ...[sees(li, 'zhang'), sees(li, 'wang')],
    ...[sees(wang, 'zhang'), sees(wang, 'li')],
  ]);

  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  expect(await li.shareViews.add('zhang', 2, looking.signal)).toBe(true);
  await arrives(li.getMember('zhang'), 'screen');
  expect(wang.getMember('zhang').screenConsumer.value).toBeUndefined();
  /** The browser has a button of its own that ends a share. */
  zhang.engine.own.cscreen.value?.track.value.dispatchEvent(new Event('ended'));
  await patiently(() => expect(li.getMember('zhang').screenConsumer.value).toBeUndefined());
  expect(zhang.engine.own.cscreen.value).toBeUndefined();

  expect(await zhang.engine.own.muteMyAudio()).toEqual({ ok: true });
  expect(zhang.engine.own.isMyAudioMuted.value).toBe(true);
  expect(await zhang.engine.own.muteMyVideo()).toEqual({ ok: true });
  await patiently(() => expect(li.getMember('zhang').videoConsumer.value).toBeUndefined());
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: true });
  await arrives(li.getMember('zhang'), 'video');

  looking.abort();
  await patiently(() => expect(li.getMember('zhang').videoConsumer.value).toBeUndefined());
  zhang.engine.leave(2);
  await patiently(() => expect(li.engine.remote.peers.map(({ id }) => id)).toEqual(['wang']));
  expect(li.getMember('zhang').audioConsumer.value).toBeUndefined();
});

test('a cut line and a dropped network are overcome in place', async () => {
  const on = { microphoneOn: true, cameraOn: true };
  const MUTED = 2;
  const [other, li] = await Promise.all([enter('zhang', on), enter('li', { microphoneOn: true })]);
  const zhang = li.getMember('zhang');
  await li.cameraViews.add('zhang', 0, new AbortController().signal);
  await arrives(zhang, 'video');
  const consumer = zhang.videoConsumer.value;
  const states: string[] = [];
  li.engine.connectionState.subscribe((state) => states.push(state));

  cutLine('li');
  await patiently(() => expect(states).toEqual(['connected', 'reconnecting', 'connected']));

  await commands.dropSfuNetwork(port, 'li', 8);
  expect(await li.engine.own.muteMyAudio()).toEqual({ ok: true });
  expect(li.engine.own.isMyAudioMuted.value).toBe(true);
  await vi.waitFor(() => expect(states.slice(3)).toEqual(['reconnecting', 'connected']), 60_000);
  await arrives(zhang, 'video');
  await arrives(zhang, 'audio');
  expect(zhang.videoConsumer.value).toBe(consumer);
  await patiently(async () =>
    expect(await commands.sfuRecord(port, 'li')).toMatchObject({ audio_status: MUTED }),
  );
  expect(await li.engine.own.unmuteMyAudio()).toEqual({ ok: true });
  await arrives(other.getMember('li'), 'audio');
}, 90_000);

test('the other camera takes the place of the first', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { cameraOn: true }), enter('li')]);
  await li.cameraViews.add('zhang', 0, li.engine.signal);
  await arrives(li.getMember('zhang'), 'video');
  const { own, devices } = zhang.engine;
  const label = () => own.cwebcam.value?.track.value.label;
  const [first, second] = devices.videoInputs.value.map((camera) => camera.label);
  for (const next of [second, first]) {
    expect(await own.switchToNextCamera()).toEqual({ ok: true });
    expect(label()).toBe(next);
    expect(live()).toEqual(['video']);
  }
  await arrives(li.getMember('zhang'), 'video');
});

test('a share that ends while the line is cut ends for everybody', async () => {
  const [zhang, li] = await Promise.all([enter('zhang'), enter('li')]);
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  await li.shareViews.add('zhang', 0, li.engine.signal);
  await arrives(li.getMember('zhang'), 'screen');
  cutLine('zhang');
  zhang.engine.own.cscreen.value?.track.value.dispatchEvent(new Event('ended'));
  await patiently(() => expect(li.getMember('zhang').screenConsumer.value).toBeUndefined());
});

test('a first track that does not get through costs only itself', async () => {
  const [zhang, li] = await Promise.all([enter('zhang'), enter('li')]);
  const { own, signalClient } = zhang.engine;
  vi.spyOn(signalClient, 'need').mockRejectedValueOnce(new Error('no answer'));
  expect(await own.unmuteMyAudio()).toEqual({ ok: false, error: '打开麦克风失败' });
  await patiently(async () => expect(await own.unmuteMyAudio()).toEqual({ ok: true }));
  await arrives(li.getMember('zhang'), 'audio');
});

test('a connection beyond repair is replaced', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { cameraOn: true }), enter('li')]);
  await li.cameraViews.add('zhang', 0, li.engine.signal);
  await arrives(li.getMember('zhang'), 'video');
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  const lost = li.getMember('zhang').videoConsumer.value!;
  const beyondRepair = new Error('Session error code: ERROR_CONTENT');
  vi.spyOn(RTCPeerConnection.prototype, 'setRemoteDescription').mockRejectedValueOnce(beyondRepair);
  await li.shareViews.add('zhang', 0, li.engine.signal);
  await patiently(() => expect(lost.closed).toBe(true));
  await Promise.all([arrives(li.getMember('zhang'), 'video'), arrives(li.getMember('zhang'), 'screen')]);
  expect(li.engine.connectionState.value).toBe('connected');
});

test('a camera that breaks the connection does not silence the microphone', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { microphoneOn: true }), enter('li')]);
  await arrives(li.getMember('zhang'), 'audio');
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  const lost = new Promise((told) => zhang.engine.own.events.on('lost', told));
  const beyondRepair = new Error('Session error code: ERROR_CONTENT');
  vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription').mockRejectedValueOnce(beyondRepair);
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: false, error: '操作出错，请稍后再试' });
  await patiently(() => expect(zhang.engine.own.isMyAudioMuted.value).toBe(false));
  await arrives(li.getMember('zhang'), 'audio');
  /** Nobody can share a screen again unasked. */
  expect(await lost).toBe('共享已中断，请重新共享');
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: true });
});

test('a network that does not come back ends the meeting', async () => {
  const li = await enter('li', { microphoneOn: true });
  await patiently(() => expect(li.engine.own.cmic.value).toBeDefined());
  await commands.dropSfuNetwork(port, 'li', 20);
  const time = new TestTime();
  await patiently(() => expect(li.engine.connectionState.value).toBe('reconnecting'));
  await patiently(async () => {
    await time.advance(8000);
    expect(li.engine.connectionState.value).toBe('disconnected');
  });
  expect(live()).toEqual([]);
  expect(li.engine.own.cmic.value).toBeUndefined();
});

test('whose place another device has taken is told so, and tries no longer', async () => {
  const first = await enter('zhang', { microphoneOn: true });
  await patiently(() => expect(first.engine.own.cmic.value).toBeDefined());
  await enter('zhang');
  await patiently(() => expect(first.engine.connectionState.value).toBe('disconnected'));
  expect(live()).toEqual([]);
});

test('a device that is announced and then cannot be used is off for the others', async () => {
  const { mediaDevices, permissions } = navigator;
  vi.spyOn(permissions, 'query').mockResolvedValue({ state: 'granted' } as PermissionStatus);
  const busy = new DOMException('in use', 'NotReadableError');
  const isAnnounced = () =>
    vi.waitFor(async () => expect(await commands.sfuRecord(port, 'li')).toHaveProperty('video_status', 1));
  vi.mocked(mediaDevices.getUserMedia).mockImplementation(() =>
    isAnnounced().then(() => Promise.reject(busy)),
  );
  const li = await enter('li', { microphoneOn: true, cameraOn: true });
  const off = { audio_status: 2, video_status: 2 };
  await patiently(async () => expect(await commands.sfuRecord(port, 'li')).toMatchObject(off));
  vi.mocked(mediaDevices.getUserMedia).mockRestore();
  expect(await li.engine.own.unmuteMyAudio()).toEqual({ ok: true });
  const zhang = await enter('zhang');
  await arrives(zhang.getMember('li'), 'audio');
});

const presses = {
  unmute: ({ own }: Engine) => own.unmuteMyAudio(),
  mute: ({ own }: Engine) => own.muteMyAudio(),
  'camera on': ({ own }: Engine) => own.unmuteMyVideo(),
  'camera off': ({ own }: Engine) => own.muteMyVideo(),
  share: ({ own }: Engine) => own.startShareScreen(),
  'stop sharing': ({ own }: Engine) => own.stopShare(),
};

/** Whoever waits long for an answer waits a tenth of that. */
function loseLittleTime() {
  const { setTimeout: setTimer, clearTimeout: clearTimer } = window;
  clock.use({
    now: () => Date.now(),
    elapsed: () => performance.now(),
    setTimer: (run, ms) => setTimer(run, ms > 20_000 ? ms / 10 : ms),
    clearTimer: (timer) => clearTimer(timer as number),
  });
}

const requests = [
  ...['produce', 'pauseProducer', 'resumeProducer', 'closeProducer'],
  ...['subscribeProduce', 'unsubscribeProduce', 'setConsumerPreferredLayers'],
  ...['createWebRtcTransport', 'connectWebRtcTransport', 'restartIce', 'getRouterRtpCapabilities'],
];

test.each([1, 2, 3])(
  'whatever is pressed and whatever the SFU refuses, what is sent is what the buttons show (%i)',
  async (seed) => {
    let state = seed;
    const random = (below: number) => {
      state = (state * 48271) % 2147483647;
      return state % below;
    };
    const zhang = await enter('zhang');
    const joining = enter('li', { microphoneOn: seed % 2 === 0, cameraOn: seed % 2 === 1 });
    const { engine } = rooms[1]!;
    const { own } = engine;
    const pressed = [];
    let looking = new AbortController();
    for (let press = 0; press < 30; press++) {
      if (press === 5) {
        await joining;
        await Promise.all([own.unmuteMyAudio(), own.unmuteMyVideo()]);
        loseLittleTime();
      }
      const failures = requests.map((method) => ({ method, silent: random(10) === 0, times: random(2) }));
      if (press >= 5) await commands.failSfu(port, ...failures);
      const name = Object.keys(presses)[random(6)] as keyof typeof presses;
      pressed.push(presses[name](engine));
      looking.abort();
      looking = new AbortController();
      for (const views of [zhang.cameraViews, zhang.shareViews]) void views.add('li', 0, looking.signal);
      await new Promise((done) => setTimeout(done, random(100)));
    }
    await commands.failSfu(port);
    await Promise.all(pressed);
    const li = zhang.getMember('li');
    await patiently(async () => {
      expect(engine.connectionState.value).toBe('connected');
      const { audio_status, video_status, share_status } = await commands.sfuRecord(port, 'li');
      const shown = [!own.isMyAudioMuted.value, !!own.cwebcam.value, !!own.cscreen.value];
      expect([audio_status === 1, video_status === 1, share_status === 1]).toEqual(shown);
      expect([!!li.videoConsumer.value, !!li.screenConsumer.value]).toEqual(shown.slice(1));
      expect(live()).toHaveLength(
        [own.cmic.value, own.cwebcam.value, own.cscreen.value].filter(Boolean).length,
      );
    });
    for (const press of Object.values(presses)) void press(engine);
    engine.leave(2);
  },
);

test('whoever leaves while joining leaves nothing behind', async () => {
  const li = await enter('li');
  for (const [count, wait] of [0, 10, 20, 40, 80, 160, 320].entries()) {
    const joining = enter(`zhang${count}`, { microphoneOn: true, cameraOn: true });
    await patiently(() => expect(rooms).toHaveLength(count + 2));
    const { engine } = rooms[count + 1]!;
    await new Promise((done) => setTimeout(done, wait));
    engine.leave(2);
    await joining;
    expect(engine.connectionState.value).toBe('closed');
  }
  await patiently(() => expect(live()).toEqual([]));
  await new Promise((done) => setTimeout(done, 500));
  expect(li.engine.remote.peers).toEqual([]);
  expect(live()).toEqual([]);
});
