import { expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import type { RoomClientRepository } from './RoomClientRepository';
import {
  devicesAreReleased,
  enter,
  eventually,
  liveTracks,
  mediaArrives,
  port,
  rooms,
  sentBy,
} from './rooms.testing';

test('three members receive each other, but only the video that is on screen', async () => {
  const on = { microphoneOn: true, cameraOn: true };
  const [zhang, li, wang] = await Promise.all([enter('zhang', on), enter('li', on), enter('wang', on)]);
  const looking = new AbortController();
  const sees = async (room: RoomClientRepository, name: string) => {
    expect(await room.cameraViews.add(name, 0, looking.signal)).toBe(true);
    await Promise.all([
      mediaArrives(room.getMember(name), 'video'),
      mediaArrives(room.getMember(name), 'audio'),
    ]);
  };
  await Promise.all([
    ...[sees(zhang, 'li'), sees(zhang, 'wang')],
    ...[sees(li, 'zhang'), sees(li, 'wang')],
    ...[sees(wang, 'zhang'), sees(wang, 'li')],
  ]);

  expect(await zhang.engine.own.startShareScreen()).toEqual({ ok: true });
  expect(await li.shareViews.add('zhang', 2, looking.signal)).toBe(true);
  await mediaArrives(li.getMember('zhang'), 'screen');
  expect(wang.getMember('zhang').screenConsumer.value).toBeUndefined();
  /** The user ends the share with the browser's own button. */
  zhang.engine.own.cscreen.value?.track.value.dispatchEvent(new Event('ended'));
  await eventually(() => expect(li.getMember('zhang').screenConsumer.value).toBeUndefined());
  expect(zhang.engine.own.cscreen.value).toBeUndefined();

  expect(await zhang.engine.own.muteMyAudio()).toEqual({ ok: true });
  expect(zhang.engine.own.isMyAudioMuted.value).toBe(true);
  expect(await zhang.engine.own.muteMyVideo()).toEqual({ ok: true });
  await eventually(() => expect(li.getMember('zhang').videoConsumer.value).toBeUndefined());
  expect(await zhang.engine.own.unmuteMyVideo()).toEqual({ ok: true });
  await mediaArrives(li.getMember('zhang'), 'video');

  looking.abort();
  await eventually(() => expect(li.getMember('zhang').videoConsumer.value).toBeUndefined());
  zhang.engine.leave(2);
  await eventually(() => expect(li.engine.remote.peers.map(({ id }) => id)).toEqual(['wang']));
  expect(li.getMember('zhang').audioConsumer.value).toBeUndefined();
});

test('switches to the other camera and back', async () => {
  const [zhang, li] = await Promise.all([enter('zhang', { cameraOn: true }), enter('li')]);
  await li.cameraViews.add('zhang', 0, li.engine.signal);
  await mediaArrives(li.getMember('zhang'), 'video');
  const { own, devices } = zhang.engine;
  const label = () => own.cwebcam.value?.track.value.label;
  const [first, second] = devices.videoInputs.value.map((camera) => camera.label);
  for (const next of [second, first]) {
    expect(await own.switchToNextCamera()).toEqual({ ok: true });
    expect(label()).toBe(next);
    await own.muteMyVideo();
    await own.unmuteMyVideo();
    expect(label()).toBe(next);
    expect(liveTracks()).toEqual(['video']);
  }
  await mediaArrives(li.getMember('zhang'), 'video');
});

test('shows a device as off to others if it was announced in the join request but fails to open', async () => {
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
  await eventually(async () => expect(await commands.sfuRecord(port, 'li')).toMatchObject(off));
  vi.mocked(mediaDevices.getUserMedia).mockRestore();
  expect(await li.engine.own.unmuteMyAudio()).toEqual({ ok: true });
  const zhang = await enter('zhang');
  await mediaArrives(zhang.getMember('li'), 'audio');
});

test('releases all devices and connections if the user leaves during any step of the join', async () => {
  const li = await enter('li');
  const steps = [
    'getRouterRtpCapabilities',
    'createWebRtcTransport',
    'join',
    'connectWebRtcTransport',
    'produce',
  ];
  for (const step of steps) {
    const joining = enter(step, { microphoneOn: true, cameraOn: true });
    const isThere = () =>
      expect(sentBy(step).some(({ text }) => text.includes(`"method":"${step}"`))).toBe(true);
    await vi.waitFor(isThere, { timeout: 30_000, interval: 1 });
    const { engine } = rooms.at(-1)!;
    engine.leave(2);
    await joining;
    expect(engine.connectionState.value).toBe('closed');
  }
  await devicesAreReleased();
  await eventually(() => expect(li.engine.remote.peers).toEqual([]));
});
