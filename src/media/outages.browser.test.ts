import { expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { clock } from '../core/clock';
import { failed } from '../core/result';
import { TestTime } from '../core/TestTime';
import type { JoinMeetingOptions } from './Engine';
import { LeaveType } from './protocol';
import type { RoomClientRepository } from './RoomClientRepository';
import { closeSockets, enter, eventually, liveTracks, mediaArrives, port, sentBy } from './rooms.testing';
import type { SignalEvents } from './SignalClient';
import { NO_RESPONSE } from './SignalSocket';

const { send } = WebSocket.prototype;

test('resumes the session after the socket was closed, and after the network was lost for 8 s', async () => {
  const on = { microphoneOn: true, cameraOn: true };
  const MUTED = 2;
  const [other, li] = await Promise.all([enter('zhang', on), enter('li', { microphoneOn: true })]);
  const zhang = li.getMember('zhang');
  await li.cameraViews.add('zhang', 0, new AbortController().signal);
  await mediaArrives(zhang, 'video');
  const consumer = zhang.videoConsumer.value;
  const states: string[] = [];
  li.engine.connectionState.subscribe((state) => states.push(state));

  closeSockets('li');
  await eventually(() => expect(states).toEqual(['connected', 'reconnecting', 'connected']));

  await commands.dropSfuNetwork(port, 'li', 8);
  expect(await li.engine.own.muteMyAudio()).toEqual({ ok: true });
  expect(li.engine.own.isMyAudioMuted.value).toBe(true);
  await vi.waitFor(() => expect(states.slice(3)).toEqual(['reconnecting', 'connected']), 60_000);
  await mediaArrives(zhang, 'video');
  await mediaArrives(zhang, 'audio');
  expect(zhang.videoConsumer.value).toBe(consumer);
  await eventually(async () =>
    expect(await commands.sfuRecord(port, 'li')).toMatchObject({ audio_status: MUTED }),
  );
  expect(await li.engine.own.unmuteMyAudio()).toEqual({ ok: true });
  await mediaArrives(other.getMember('li'), 'audio');
}, 90_000);

test('retries after a delay if the SFU closes each new connection', async () => {
  const PAUSE = 8000;
  const pauses: (() => void)[] = [];
  const { setTimeout: setTimer, clearTimeout: clearTimer } = window;
  const li = await enter('li');
  clock.use({
    now: () => Date.now(),
    elapsed: () => performance.now(),
    setTimer: (run, ms) => (ms === PAUSE ? pauses.push(run) : setTimer(run, ms)),
    clearTimer: (timer) => clearTimer(timer as number),
  });
  let reconnects = 0;
  li.engine.events.on('reconnected', () => reconnects++);
  // three failures for two pauses, because after the first the client tries a new URL at once
  await commands.failSfu(port, { method: 'connect', silent: false, delay: 0, times: 3 });
  closeSockets('li');
  for (let tries = 1; tries <= 2; tries++) {
    await eventually(() => expect(pauses).toHaveLength(tries));
    expect([li.engine.connectionState.value, reconnects]).toEqual(['reconnecting', 0]);
    pauses.at(-1)!();
  }
  await eventually(() => expect([li.engine.connectionState.value, reconnects]).toEqual(['connected', 1]));
});

test('leaves and joins again if the SFU rejects the join', async () => {
  await commands.failSfu(port, { method: 'join', silent: false, delay: 0, times: 1 });
  const findRoom = vi.fn(() => commands.sfuAddress(port, 'room', 'li'));
  const li = await enter('li', { findRoom });
  expect(li.engine.connectionState.value).toBe('connected');
  expect(findRoom.mock.calls).toEqual([[false]]);
  const left = sentBy('li').filter(({ text }) => text.includes('"method":"leave"'));
  expect(left.map(({ text }) => JSON.parse(text).data.status)).toEqual([LeaveType.betweenGroups]);
});

test('accepts an offer that the SFU repeats, and keeps the consumer', async () => {
  const li = await enter('li');
  const { events } = li.engine.signalClient;
  const offers: SignalEvents['newConsumer'][] = [];
  events.on('newConsumer', (offer) => offers.push(offer));
  await enter('zhang', { microphoneOn: true });
  const zhang = li.getMember('zhang');
  await mediaArrives(zhang, 'audio');
  const offer = offers[0]!;
  await new Promise<void>((accept) => events.emit('newConsumer', { ...offer, accept }));
  events.emit('consumerClosed', { consumerId: offer.id });
  expect(zhang.audioConsumer.value).toBeUndefined();
});

test('receives new streams that have the "mid" and the SSRC of ended ones', async () => {
  await commands.addSfuVariants(port, 'reusedStreamIds');
  const [{ engine }, li] = await Promise.all([enter('zhang'), enter('li')]);
  const zhang = li.getMember('zhang');
  for (const views of [li.cameraViews, li.shareViews]) void views.add('zhang', 0, li.engine.signal);
  await engine.own.unmuteMyVideo();
  await mediaArrives(zhang, 'video');
  await engine.own.muteMyVideo();
  await engine.own.startShareScreen();
  await mediaArrives(zhang, 'screen');
  await engine.own.stopShare();
  await engine.own.unmuteMyAudio();
  await mediaArrives(zhang, 'audio');
});

test('a stream starts only after a rejoin if the response to its offer was lost', async () => {
  await commands.addSfuVariants(port, 'finalOffers');
  await enter('zhang', { microphoneOn: true, cameraOn: true });
  const losesResponses = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (
    this: WebSocket,
    text,
  ) {
    const isLost = this.url.includes('peerId=li&') && String(text).includes('"response":true');
    if (!isLost) send.call(this, text);
  });
  const li = await enter('li');
  const zhang = li.getMember('zhang');
  const { events, signal, signalClient } = li.engine;
  const hasStarted = () =>
    Promise.all([zhang.audioConsumer, zhang.videoConsumer].map(({ value }) => value?.hasReceivedMedia()));
  await li.cameraViews.add('zhang', 0, signal);
  await eventually(async () => expect(await hasStarted()).toEqual([false, false]));
  losesResponses.mockImplementation(send);
  const reconnected = new Promise((resolve) => events.on('reconnected', resolve));
  signalClient.close();
  expect(await reconnected).toEqual({ hasRejoined: false });
  await signalClient.request('getRouterRtpCapabilities', {});
  expect(await hasStarted()).toEqual([false, false]);
  li.engine.rejoin();
  await eventually(async () => expect(await hasStarted()).toEqual([true, true]));
});

test('ends a share for all members if it was stopped during an outage', async () => {
  const [zhang, li] = await Promise.all([enter('zhang'), enter('li')]);
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  await li.shareViews.add('zhang', 0, li.engine.signal);
  await mediaArrives(li.getMember('zhang'), 'screen');
  closeSockets('zhang');
  zhang.engine.own.cscreen.value?.track.value.dispatchEvent(new Event('ended'));
  await eventually(() => expect(li.getMember('zhang').screenConsumer.value).toBeUndefined());
});

test('can unmute again if the SFU did not respond to the first "produce"', async () => {
  const [zhang, li] = await Promise.all([enter('zhang'), enter('li')]);
  const { own, signalClient } = zhang.engine;
  vi.spyOn(signalClient, 'request').mockResolvedValueOnce(failed({ code: NO_RESPONSE, reason: '' }));
  expect(await own.unmuteMyAudio()).toEqual({ ok: false, error: '打开麦克风失败' });
  await eventually(async () => expect(await own.unmuteMyAudio()).toEqual({ ok: true }));
  await mediaArrives(li.getMember('zhang'), 'audio');
});

test('sends the camera although the SFU does not respond to the microphone', async () => {
  const [{ engine }, li] = await Promise.all([enter('zhang'), enter('li')]);
  await li.cameraViews.add('zhang', 0, li.engine.signal);
  await commands.failSfu(port, { method: 'produce', silent: true, delay: 0, times: 1 });
  const unmuting = engine.own.unmuteMyAudio();
  await eventually(() => expect(sentBy('zhang').at(-1)?.text).toContain('"method":"produce"'));
  expect(await engine.own.unmuteMyVideo()).toEqual({ ok: true });
  expect([engine.own.isMyAudioMuted.value, engine.own.wanted.mic.value]).toEqual([true, true]);
  await mediaArrives(li.getMember('zhang'), 'video');
  engine.leave(LeaveType.leave);
  await unmuting;
});

test('sends audio although the SFU rejects the first "connectWebRtcTransport" requests', async () => {
  const li = await enter('li');
  const rejection = { method: 'connectWebRtcTransport', silent: false, delay: 0, times: 3 };
  await commands.failSfu(port, rejection);
  await enter('zhang', { microphoneOn: true });
  await mediaArrives(li.getMember('zhang'), 'audio');
});

test('replaces a peer connection that accepts no description any more', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { cameraOn: true }), enter('li')]);
  await li.cameraViews.add('zhang', 0, li.engine.signal);
  await mediaArrives(li.getMember('zhang'), 'video');
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  const lost = li.getMember('zhang').videoConsumer.value!;
  const sessionError = new Error('Session error code: ERROR_CONTENT');
  vi.spyOn(RTCPeerConnection.prototype, 'setRemoteDescription').mockRejectedValueOnce(sessionError);
  await li.shareViews.add('zhang', 0, li.engine.signal);
  await eventually(() => expect(lost.closed).toBe(true));
  await Promise.all([
    mediaArrives(li.getMember('zhang'), 'video'),
    mediaArrives(li.getMember('zhang'), 'screen'),
  ]);
  expect(li.engine.connectionState.value).toBe('connected');
});

test('keeps microphone and share on if the camera breaks the peer connection', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { microphoneOn: true }), enter('li')]);
  await mediaArrives(li.getMember('zhang'), 'audio');
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  await li.shareViews.add('zhang', 0, li.engine.signal);
  await mediaArrives(li.getMember('zhang'), 'screen');
  const sessionError = new Error('Session error code: ERROR_CONTENT');
  vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription').mockRejectedValueOnce(sessionError);
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: false, error: '操作出错，请稍后再试' });
  await eventually(() => expect(zhang.engine.own.isMyAudioMuted.value).toBe(false));
  await mediaArrives(li.getMember('zhang'), 'audio');
  await eventually(() => expect(zhang.engine.own.cscreen.value).toBeDefined());
  await mediaArrives(li.getMember('zhang'), 'screen');
  /** The user wasn't asked for the screen again. */
  expect(navigator.mediaDevices.getDisplayMedia).toHaveBeenCalledOnce();
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: true });
});

const joinsOf = (name: string) => sentBy(name).filter(({ text }) => text.includes('"method":"join"'));

/**
 * Li receives audio, video and share of Zhang. `all` waits for new media of each, `reconnects` counts their reconnects.
 */
async function zhangAndLi() {
  const li = await enter('li');
  const zhang = await enter('zhang', { microphoneOn: true, cameraOn: true });
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  for (const views of [li.cameraViews, li.shareViews]) void views.add('zhang', 0, li.engine.signal);
  const all = () =>
    Promise.all(
      (['audio', 'video', 'screen'] as const).map((kind) => mediaArrives(li.getMember('zhang'), kind)),
    );
  await all();
  const reconnects = { zhang: 0, li: 0 };
  zhang.engine.events.on('reconnected', () => reconnects.zhang++);
  li.engine.events.on('reconnected', () => reconnects.li++);
  return { zhang, li, all, reconnects };
}

test.each<[string, (zhang: RoomClientRepository) => unknown, object]>([
  ['the SFU has restarted', () => commands.restartSfu(port), { zhang: 1, li: 1 }],
  [
    'the SFU has restarted during an outage of the network',
    async () => {
      await commands.dropSfuNetwork(port, 'zhang', 2);
      await commands.restartSfu(port);
    },
    { zhang: 1, li: 1 },
  ],
  ['the meeting has requested a rejoin', ({ engine }) => engine.rejoin(), { zhang: 1, li: 0 }],
])('continues microphone, camera and share after %s', async (_, interrupt, expected) => {
  const { zhang, all, reconnects } = await zhangAndLi();
  await zhang.engine.changeDisplayName('张三');
  await interrupt(zhang);
  await eventually(() => expect(reconnects).toEqual(expected));
  await all();
  const names = joinsOf('zhang').map(({ text }) => JSON.parse(text).data.displayName);
  expect(names).toEqual(['zhang', '张三']);
  expect(navigator.mediaDevices.getDisplayMedia).toHaveBeenCalledOnce();
  expect(liveTracks()).toHaveLength(3);
});

test('rejoins if the SFU still lists the member, reports leaves late and rejects "closeProducer" for microphones', async () => {
  await commands.addSfuVariants(port, 'exclusivePeer', 'latePeerClosed', 'pausedMicrophones');
  const { zhang, li, all, reconnects } = await zhangAndLi();
  const leaveReported = new Promise((resolve) => li.engine.signalClient.events.on('peerClosed', resolve));
  zhang.engine.rejoin();
  await leaveReported;
  await all();
  expect([reconnects, li.engine.remote.peers]).toEqual([{ zhang: 1, li: 0 }, [li.getMember('zhang')]]);
  // the first join, the rejected one, and the one after "leave", whose connection has stayed open
  expect(joinsOf('zhang')).toHaveLength(3);
  const unplugged = new DOMException('', 'NotFoundError');
  vi.mocked(navigator.mediaDevices.getUserMedia).mockRejectedValue(unplugged);
  zhang.engine.own.cmic.value?.close();
  await eventually(async () =>
    expect(await commands.sfuRecord(port, 'zhang')).toMatchObject({ audio_status: 2 }),
  );
});

test('recovers from four outages in a row', async () => {
  const { all, reconnects } = await zhangAndLi();
  for (let outage = 1; outage <= 4; outage++) {
    if (outage % 2) await commands.restartSfu(port);
    else closeSockets('zhang');
    await vi.waitFor(() => expect(reconnects.zhang).toBe(outage), { timeout: 30_000, interval: 1 });
  }
  await all();
});

test('ends a share for all members if it was stopped while the SFU restarted', async () => {
  const { zhang, li } = await zhangAndLi();
  const { own, connectionState } = zhang.engine;
  const stopped = new Promise((done) =>
    connectionState.subscribe((state) => state === 'reconnecting' && done(own.stopShare())),
  );
  void commands.restartSfu(port);
  await stopped;
  await eventually(async () =>
    expect(await commands.sfuRecord(port, 'zhang')).toMatchObject({ share_status: 0 }),
  );
  await mediaArrives(li.getMember('zhang'), 'video');
  expect(li.getMember('zhang').screenConsumer.value).toBeUndefined();
});

const silent = { silent: true, delay: 0, times: 99 };
test.each<[string, () => unknown, Partial<JoinMeetingOptions>?]>([
  ['the network does not come back', () => commands.dropSfuNetwork(port, 'li', 20)],
  [
    'the SFU does not respond',
    async () => {
      const requests = ['restartIce', 'getRouterRtpCapabilities'].map((method) => ({ method, ...silent }));
      await commands.failSfu(port, ...requests);
      closeSockets('li');
    },
  ],
  [
    'the service does not return the URL of the room',
    () => commands.restartSfu(port),
    { findRoom: () => new Promise(() => {}) },
  ],
])('gives up after two minutes if %s', async (_, fail, options) => {
  const li = await enter('li', { microphoneOn: true, ...options });
  await eventually(() => expect(li.engine.own.cmic.value).toBeDefined());
  const time = new TestTime();
  await fail();
  const { connectionState } = li.engine;
  await eventually(async () => {
    await time.advance(1000);
    expect(connectionState.value).toBe('reconnecting');
  });
  const begun = time.elapsed();
  await eventually(async () => {
    await time.advance(1000);
    expect(connectionState.value).toBe('disconnected');
  });
  expect(time.elapsed() - begun).toBeGreaterThan(110_000);
  expect(liveTracks()).toEqual([]);
  expect(li.engine.own.cmic.value).toBeUndefined();
});

test('joins again if the SFU does not respond to "restartIce"', async () => {
  const li = await enter('li');
  let reconnects = 0;
  li.engine.events.on('reconnected', () => reconnects++);
  await commands.failSfu(port, { method: 'restartIce', ...silent });
  const time = new TestTime();
  closeSockets('li');
  await eventually(async () => {
    await time.advance(1000);
    expect(reconnects).toBe(1);
  });
});

test('tells `findRoom` that the SFU has closed the room', async () => {
  const asked: boolean[] = [];
  const first = await enter('zhang', {
    async findRoom(isClosed) {
      asked.push(isClosed);
      return undefined;
    },
  });
  /** The same member joins on another device. */
  await enter('zhang');
  await eventually(() => expect(asked).toEqual([true]));
  expect(first.engine.connectionState.value).toBe('reconnecting');
});

test('asks for a new URL if the SFU can not be reached any more', async () => {
  const other = await commands.startSfu();
  const findRoom = vi.fn(() => commands.sfuAddress(other, 'room', 'li'));
  const li = await enter('li', { findRoom });
  const Socket = window.WebSocket;
  class Unreachable extends Socket {
    constructor(url: string, protocol: string) {
      super(url.includes(`:${port}/`) ? 'ws://localhost:1' : url, protocol);
    }
  }
  vi.stubGlobal('WebSocket', Unreachable);
  const time = new TestTime();
  closeSockets('li');
  await eventually(async () => {
    await time.advance(1000);
    expect(findRoom).toHaveBeenCalledOnce();
  });
  expect(time.elapsed()).toBeGreaterThan(5000);
  await eventually(() => expect(li.engine.connectionState.value).toBe('connected'));
  expect(await commands.sfuRecord(other, 'li')).toMatchObject({ audio_status: 2 });
  li.engine.leave(2);
  vi.unstubAllGlobals();
  await commands.stopSfu(other);
});
