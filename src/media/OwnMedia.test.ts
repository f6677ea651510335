import { signal } from '@preact/signals';
import { beforeEach, expect, test, vi } from 'vitest';
import { Events } from '../core/Events';
import { failed, ok } from '../core/result';
import { capture } from '../platform/web/capture';
import type { Producer } from '../sfu/Producer';
import type { ProduceOptions } from '../sfu/SendTransport';
import type { MediaDevices } from './MediaDevices';
import { OwnMedia } from './OwnMedia';
import type { SignalClient, SignalEvents } from './SignalClient';
import type { Transports } from './Transports';

vi.mock('../platform/backgroundExecution', () => ({ executeInBackground() {} }));
vi.mock('../platform/web/devices', () => ({}));
vi.mock('../platform/web/capture', () => ({
  capture: { microphone: vi.fn(), camera: vi.fn(), screen: vi.fn() },
}));

let own: OwnMedia;
let answer: unknown;
let encodings: unknown[];
let events: Events<SignalEvents>;

/** Sends to nobody, like the SFU client does otherwise. */
async function produce({ source, appData }: ProduceOptions) {
  const life = new AbortController();
  const paused = signal(false);
  return {
    ...{ id: source, source, appData, paused, signal: life.signal, track: signal({}) },
    pause: () => (paused.value = true),
    resume: () => (paused.value = false),
    close: () => life.abort(),
    setRtpEncodingParameters: async (encoding: object) => encodings.push(encoding),
  } as unknown as Producer;
}

beforeEach(() => {
  events = new Events();
  answer = ok({});
  encodings = [];
  const device = { canProduce: () => true, rtpCapabilities: { codecs: [{ mimeType: 'video/VP9' }] } };
  for (const take of Object.values(capture)) vi.mocked(take).mockResolvedValue({ stop() {} } as never);
  own = new OwnMedia(
    { events, request: async () => answer } as unknown as SignalClient,
    { device, sending: { produce } } as unknown as Transports,
    { isFrontCamera: signal(true), audioInput: signal(undefined), read() {} } as unknown as MediaDevices,
    new AbortController().signal,
  );
});

const refusal = failed({ code: 403, reason: '' });
test.each([
  ['camera', ok({}), undefined],
  ['camera', ok({ status: 1 }), '关闭摄像头失败,请稍后再试'],
  ['camera', refusal, '关闭摄像头失败,请稍后再试'],
  ['share', ok({ status: 0 }), undefined],
  ['share', ok({}), '关闭共享失败，请稍后再试'],
])('the %s goes off when the SFU agrees: %j', async (what, agreed, error) => {
  const [on, off, sent] =
    what === 'camera'
      ? [own.unmuteMyVideo, own.muteMyVideo, own.cwebcam]
      : [own.startShareScreen, own.stopShare, own.cscreen];
  expect(await on()).toEqual(ok(undefined));
  answer = agreed;
  expect(await off()).toEqual(error ? failed(error) : ok(undefined));
  expect(sent.value !== undefined).toBe(error !== undefined);
});

test('the microphone is opened once, and muted and unmuted when the SFU agrees', async () => {
  expect(await own.muteMyAudio()).toEqual(failed('无麦克风设备'));
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
  answer = refusal;
  expect(await own.muteMyAudio()).toEqual(failed('关闭麦克风失败'));
  expect(own.isMyAudioMuted.value).toBe(false);
  answer = ok({});
  events.emit('producerPaused', {});
  await vi.waitFor(() => expect(own.isMyAudioMuted.value).toBe(true));
  answer = refusal;
  expect(await own.unmuteMyAudio()).toEqual(failed('打开麦克风失败'));
  expect(own.isMyAudioMuted.value).toBe(true);
  expect(capture.microphone).toHaveBeenCalledTimes(1);
});

test.each([
  ['NotAllowedError', '无麦克风权限, 无法使用麦克风'],
  ['NotFoundError', '没有找到麦克风设备'],
  ['NotReadableError', '打开麦克风失败'],
])('a microphone that fails with %s can be tried again', async (name, error) => {
  vi.mocked(capture.microphone).mockRejectedValueOnce(Object.assign(new Error('no'), { name }));
  expect(await own.unmuteMyAudio()).toEqual(failed(error));
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
});

test('a camera that nobody watches costs little, also when that was told before it stood', async () => {
  events.emit('subscribedStatus', { producerId: 'webcam', subscribedStatus: 0 });
  await own.unmuteMyVideo();
  events.emit('subscribedStatus', { producerId: 'other', subscribedStatus: 0 });
  events.emit('subscribedStatus', { producerId: 'webcam', subscribedStatus: 1 });
  expect(encodings).toMatchObject([
    { maxBitrate: 1_000_000, scaleResolutionDownBy: 8 },
    { maxBitrate: 5_000_000, scaleResolutionDownBy: 1 },
  ]);
});
