import { expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { arrives, cutLine, enter, live, patiently, port } from './rooms.testing';
import type { SignalEvents } from './SignalClient';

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

test('an SFU that closes at once what it has opened is tried again after a pause, and no more', async () => {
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
  let returns = 0;
  li.engine.events.on('reconnected', () => returns++);
  await commands.failSfu(port, { method: 'connect', silent: false, delay: 0, times: 2 });
  cutLine('li');
  for (let tries = 1; tries <= 2; tries++) {
    await patiently(() => expect(pauses).toHaveLength(tries));
    expect([li.engine.connectionState.value, returns]).toEqual(['reconnecting', 0]);
    pauses.at(-1)!();
  }
  await patiently(() => expect([li.engine.connectionState.value, returns]).toEqual(['connected', 1]));
});

test('what is offered once more is accepted once more, and goes on', async () => {
  const li = await enter('li');
  const { events } = li.engine.signalClient;
  const offers: SignalEvents['newConsumer'][] = [];
  events.on('newConsumer', (offer) => offers.push(offer));
  await enter('zhang', { microphoneOn: true });
  const zhang = li.getMember('zhang');
  await arrives(zhang, 'audio');
  const offer = offers[0]!;
  await new Promise<void>((accept) => events.emit('newConsumer', { ...offer, accept }));
  events.emit('consumerClosed', { consumerId: offer.id });
  expect(zhang.audioConsumer.value).toBeUndefined();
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

test('a camera that breaks the connection ends neither the microphone nor the share', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { microphoneOn: true }), enter('li')]);
  await arrives(li.getMember('zhang'), 'audio');
  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  await li.shareViews.add('zhang', 0, li.engine.signal);
  await arrives(li.getMember('zhang'), 'screen');
  const beyondRepair = new Error('Session error code: ERROR_CONTENT');
  vi.spyOn(RTCPeerConnection.prototype, 'setLocalDescription').mockRejectedValueOnce(beyondRepair);
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: false, error: '操作出错，请稍后再试' });
  await patiently(() => expect(zhang.engine.own.isMyAudioMuted.value).toBe(false));
  await arrives(li.getMember('zhang'), 'audio');
  await patiently(() => expect(zhang.engine.own.cscreen.value).toBeDefined());
  await arrives(li.getMember('zhang'), 'screen');
  /** Nobody has to choose the screen again. */
  expect(navigator.mediaDevices.getDisplayMedia).toHaveBeenCalledOnce();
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

test('an SFU that keeps silent about a connection has forgotten its member', async () => {
  const li = await enter('li');
  let releases = 0;
  li.engine.events.on('released', () => releases++);
  await commands.failSfu(port, { method: 'restartIce', silent: true, delay: 0, times: 4 });
  const time = new TestTime();
  cutLine('li');
  await patiently(async () => {
    await time.advance(8000);
    expect(releases).toBe(1);
  });
});

test('whose place another device has taken is told so, and tries no longer', async () => {
  const first = await enter('zhang', { microphoneOn: true });
  await patiently(() => expect(first.engine.own.cmic.value).toBeDefined());
  await enter('zhang');
  await patiently(() => expect(first.engine.signalClient.connected.value).toBe(false));
  expect(first.engine.isReleased).toBe(true);
  expect(first.engine.connectionState.value).toBe('connected');
});
