import { signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { failed, ok } from '../core/result';
import { TestTime } from '../core/TestTime';
import * as background from '../platform/backgroundExecution';
import { capture } from '../platform/web/capture';
import type { Producer } from '../sfu/Producer';
import type { ProduceOptions } from '../sfu/SendTransport';
import type { MediaDevices } from './MediaDevices';
import { OwnMedia } from './OwnMedia';
import type { SignalClient, SignalEvents } from './SignalClient';
import { NO_RESPONSE } from './SignalSocket';
import { sources } from './sources';
import type { Transports } from './Transports';

vi.spyOn(background, 'executeInBackground').mockResolvedValue();

const refusal = failed({ code: 403, reason: '' });
const silence = failed({ code: NO_RESPONSE, reason: '' });

let time: TestTime;
let own: OwnMedia;
/** What the SFU answers next; then it agrees. */
let answers: unknown[];
/** What it was told, as "method status". */
let told: string[];
let connected: ReturnType<typeof signal<boolean>>;
let encodings: unknown[];
let events: Events<SignalEvents>;
let made: number;
let sending: { produce: typeof produce; closed: boolean };
/** When the SFU answers "produce". */
let produced: Promise<unknown>;
let abortController: AbortController;
/** How long it takes until a broken connection has another in its place. */
let outage: number;
const videoInputs = signal<MediaDeviceInfo[]>([]);

async function whenOpen(_way: string, wanted: AbortSignal, patience = 10_000) {
  await clock.sleep(Math.min(outage, patience), wanted);
  if (outage > patience) throw new Error('no transport');
  return sending;
}

function aTrack(name = '') {
  const track = {
    enabled: true,
    muted: false,
    readyState: 'live',
    clone: () => aTrack(`${name} again`),
    getSettings: () => ({ deviceId: 'first' }),
    name,
  };
  return Object.assign(track, { stop: () => (track.readyState = 'ended') }) as unknown as MediaStreamTrack;
}

/** Sends to nobody, like the SFU client does otherwise. */
async function produce({ source, appData, track }: ProduceOptions) {
  const abortController = new AbortController();
  told.push(`produce ${source}`);
  await produced;
  const paused = signal(!track.enabled);
  const pause = (isPaused: boolean) => {
    paused.value = isPaused;
    track.enabled = !isPaused;
  };
  return {
    ...{
      id: `${source}${++made}`,
      source,
      appData,
      paused,
      signal: abortController.signal,
      track: signal(track),
    },
    get closed() {
      return abortController.signal.aborted;
    },
    pause: () => pause(true),
    resume: () => pause(false),
    close() {
      abortController.abort();
      track.stop();
    },
    setRtpEncodingParameters: async (encoding: object) => encodings.push(encoding),
  } as unknown as Producer;
}

async function request(method: string, data: { producerId: string; appData: { mediaStatus: object } }) {
  const { audio_status, video_status, share_status } = data.appData.mediaStatus as Record<string, number>;
  told.push(`${method} ${data.producerId} ${audio_status ?? video_status ?? share_status}`);
  return answers.shift() ?? ok({});
}

beforeEach(() => {
  time = new TestTime();
  events = new Events();
  connected = signal(true);
  answers = [];
  told = [];
  encodings = [];
  made = 0;
  outage = 0;
  sending = { produce, closed: false };
  produced = Promise.resolve();
  abortController = new AbortController();
  const device = { canProduce: () => true, rtpCapabilities: { codecs: [{ mimeType: 'video/VP9' }] } };
  for (const source of ['microphone', 'camera', 'screen'] as const) {
    vi.spyOn(capture, source).mockImplementation(async () => aTrack(source));
  }
  own = new OwnMedia(
    { events, connected, request } as unknown as SignalClient,
    { device, sending, whenOpen, membership: abortController.signal } as unknown as Transports,
    {
      isFrontCamera: signal(true),
      chosenCamera: signal(undefined),
      videoInputs,
      audioInput: signal(undefined),
      read() {},
    } as unknown as MediaDevices,
    abortController.signal,
  );
});
afterEach(() => clock.use());

const isOn = () => [
  !own.isMyAudioMuted.value,
  own.cwebcam.value !== undefined,
  own.cscreen.value !== undefined,
];

test.each([
  ['refuses', refusal],
  ['refuses in so many words', ok({ status: 1 })],
  ['keeps silent', silence],
])('everything goes off at once while the SFU %s, which is told until it agrees', async (_, answer) => {
  await Promise.all([own.unmuteMyAudio(), own.unmuteMyVideo(), own.startShareScreen()]);
  expect(isOn()).toEqual([true, true, true]);
  told = [];
  answers = [answer, answer, answer];
  const pressed = [own.muteMyAudio(), own.muteMyVideo(), own.stopShare()];
  expect(isOn()).toEqual([false, false, false]);
  expect(await Promise.all(pressed)).toEqual([ok(undefined), ok(undefined), ok(undefined)]);
  const endings = ['pauseProducer mic1 2', 'closeProducer webcam2 2', 'closeProducer screen3 0'];
  await time.advance(0);
  expect(told).toEqual(endings);
  await time.advance(2000);
  expect(told).toEqual([...endings, ...endings]);
  await time.advance(600_000);
  expect(told).toHaveLength(6);
});

test('while the line is cut nothing is asked, and what is on again by then stays on', async () => {
  await own.unmuteMyAudio();
  connected.value = false;
  answers = [silence];
  await own.muteMyAudio();
  await time.advance(30_000);
  expect(told).toEqual(['produce mic', 'pauseProducer mic1 2']);
  expect(await own.unmuteMyVideo()).toEqual(failed('操作出错，请稍后再试'));
  connected.value = true;
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
  await time.advance(30_000);
  expect(told.slice(2)).toEqual(['resumeProducer mic1 1']);
  expect(isOn()).toEqual([true, false, false]);
});

test('others are told that the new camera is on when the end of the last one comes through late', async () => {
  await own.unmuteMyVideo();
  answers = [refusal];
  await own.muteMyVideo();
  await own.unmuteMyVideo();
  await time.advance(2000);
  expect(told.slice(1)).toEqual(['closeProducer webcam1 2', 'produce webcam', 'closeProducer webcam1 1']);
});

test('what is asked for twice while it opens slowly is captured once', async () => {
  vi.mocked(capture.camera).mockClear();
  const opened = own.unmuteMyVideo();
  expect(await Promise.all([opened, own.unmuteMyVideo()])).toEqual([ok(undefined), ok(undefined)]);
  expect(capture.camera).toHaveBeenCalledOnce();
});

test('what is switched off while it opens does not come on', async () => {
  const stop = vi.fn();
  let come = (_: never) => {};
  vi.mocked(capture.microphone).mockReturnValueOnce(new Promise((done) => (come = done)));
  const opening = own.unmuteMyAudio();
  await time.advance(0);
  expect(await own.muteMyAudio()).toEqual(ok(undefined));
  expect(await own.muteMyAudio()).toEqual(failed('无麦克风设备'));
  come({ stop } as never);
  await opening;
  expect(stop).toHaveBeenCalled();
  expect(told).toEqual([]);

  await own.unmuteMyAudio();
  await own.muteMyAudio();
  const resuming = own.unmuteMyAudio();
  events.emit('producerPaused', {});
  await resuming;
  await time.advance(0);
  expect(isOn()).toEqual([false, false, false]);
  expect(told.at(-1)).toBe('pauseProducer mic1 2');
});

test('a microphone that the SFU does not take back is replaced, and without an answer it is off on both sides', async () => {
  await own.unmuteMyAudio();
  await own.muteMyAudio();
  await time.advance(0);
  answers = [silence];
  expect(await own.unmuteMyAudio()).toEqual(failed('打开麦克风失败'));
  expect(own.isMyAudioMuted.value).toBe(true);
  await time.advance(0);
  expect(told.slice(-2)).toEqual(['resumeProducer mic1 1', 'pauseProducer mic1 2']);
  answers = [refusal];
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
  const endings = ['pauseProducer mic1 2', 'closeProducer mic1 2'];
  expect(told.slice(-4)).toEqual(['resumeProducer mic1 1', ...endings, 'produce mic']);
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

test('a share goes on after its connection broke: pictures are taken anew, a screen is not chosen again', async () => {
  const lost: string[] = [];
  own.events.on('lost', (text) => lost.push(text));
  const film = async () => aTrack(`film ${++made}`);
  const shown = () => (own.cscreen.value?.track.value as unknown as { name: string } | undefined)?.name;
  const breakOff = async () => {
    sending.closed = true;
    own.cscreen.value?.close();
    sending.closed = false;
    const kept = own.wanted.screen.value;
    await time.advance(0);
    return kept && shown();
  };
  await own.startShareImage(film);
  expect(await breakOff()).toBe('film 3');
  await own.stopShare();

  await own.startShareScreen();
  const first = own.cscreen.value?.track.value;
  expect(await breakOff()).toContain('screen again');
  const second = own.cscreen.value?.track.value;
  outage = 200_000;
  expect(await breakOff()).toBeUndefined();
  expect(lost).toEqual([]);
  await time.advance(200_000);
  expect(lost).toEqual(['共享已中断，请重新共享']);
  expect([first?.readyState, second?.readyState, own.wanted.screen.value]).toEqual(['ended', 'ended', false]);
});

test('nothing goes out before the SFU has answered, and whoever switches off meanwhile hears no more of it', async () => {
  const tracks: MediaStreamTrack[] = [];
  for (const source of ['microphone', 'camera', 'screen'] as const) {
    vi.mocked(capture[source]).mockImplementationOnce(async () => tracks[tracks.push(aTrack()) - 1]!);
  }
  const wanted = () => Object.values(own.wanted).map(({ value }) => value);
  const sent = () => tracks.map(({ enabled, readyState }) => enabled && readyState === 'live');
  let answer = (_: unknown) => {};
  let refuse = answer;
  const late = () => {
    produced = new Promise((yes, no) => ([answer, refuse] = [yes, no]));
  };
  late();
  const on = [own.unmuteMyAudio(), own.unmuteMyVideo(), own.startShareScreen()];
  await time.advance(0);
  expect([wanted(), isOn(), sent()]).toEqual([
    Array(3).fill(true),
    Array(3).fill(false),
    Array(3).fill(false),
  ]);
  expect(await own.muteMyVideo()).toEqual(ok(undefined));
  answer(undefined);
  expect(await Promise.all(on)).toEqual(Array(3).fill(ok(undefined)));
  expect([wanted(), isOn(), sent()]).toEqual(Array(3).fill([true, false, true]));

  late();
  const opening = own.unmuteMyVideo();
  await time.advance(0);
  abortController.abort();
  refuse(new Error('closed'));
  expect(await opening).toEqual(ok(undefined));
});

test('a microphone that the system takes away is off meanwhile, and stays off when it is switched off', async () => {
  await own.unmuteMyAudio();
  const track = own.cmic.value!.track.value;
  const take = (muted: boolean) => {
    Object.assign(track, { muted });
    if (muted) track.onmute?.(new Event(''));
    else track.onunmute?.(new Event(''));
    return [own.isMyAudioMuted.value, own.wanted.mic.value];
  };
  expect([take(true), take(false), take(true)]).toEqual([
    [true, true],
    [false, true],
    [true, true],
  ]);
  await own.muteMyAudio();
  expect(take(false)).toEqual([true, false]);
});

test('what is on from the start and switched off before the room is joined stays off', async () => {
  vi.stubGlobal('navigator', {});
  const track = aTrack();
  vi.mocked(capture.microphone).mockResolvedValueOnce(track);
  own.prepare(sources.microphone);
  own.prepare(sources.camera);
  await time.advance(0);
  expect(await own.muteMyAudio()).toEqual(ok(undefined));
  await Promise.all([
    own.publishPrepared(sources.microphone, false),
    own.publishPrepared(sources.camera, false),
  ]);
  expect([isOn(), track.readyState]).toEqual([[false, true, false], 'ended']);

  vi.mocked(capture.microphone).mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  own.prepare(sources.microphone);
  await own.publishPrepared(sources.microphone, false);
  expect([isOn()[0], own.wanted.mic.value]).toEqual([false, false]);

  own.prepare(sources.microphone);
  await own.publishPrepared(sources.microphone, false);
  await own.muteMyAudio();
  await own.unmuteMyAudio();
  expect([isOn()[0], own.cmic.value?.track.value.readyState]).toEqual([true, 'live']);
  vi.unstubAllGlobals();
});

test('who closes the choice of a screen has not failed, and can share later', async () => {
  vi.mocked(capture.screen).mockResolvedValueOnce(undefined);
  expect(await own.startShareScreen()).toEqual(ok(undefined));
  expect([own.cscreen.value, own.wanted.screen.value]).toEqual([undefined, false]);
  await own.startShareScreen();
  expect(isOn()).toEqual([false, false, true]);
});

test('who pulls out the headset goes on with another microphone, and hears of it when none works', async () => {
  const lost: string[] = [];
  own.events.on('lost', (text) => lost.push(text));
  const unplugAfter = async (ms: number) => {
    await time.advance(ms);
    own.cmic.value?.track.value.onended?.(new Event('ended'));
    await time.advance(0);
    return [own.isMyAudioMuted.value, lost.splice(0).length];
  };
  await own.unmuteMyAudio();
  expect(await unplugAfter(10_000)).toEqual([false, 0]);
  expect(await unplugAfter(100)).toEqual([true, 1]);

  await own.unmuteMyAudio();
  vi.mocked(capture.microphone).mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
  expect(await unplugAfter(10_000)).toEqual([true, 1]);

  await own.unmuteMyAudio();
  await own.muteMyAudio();
  expect(await unplugAfter(10_000)).toEqual([true, 0]);
});

test.each([
  ['microphone', failed('打开麦克风失败')],
  ['camera', failed('操作出错，请稍后再试')],
  /** The user may have ended the share with the browser's own button. */
  ['screen', ok(undefined)],
] as const)('a %s that ends while the SFU handles "produce" is off', async (source, outcome) => {
  const track = aTrack();
  vi.mocked(capture[source]).mockResolvedValueOnce(track);
  produced = clock.sleep(1000);
  const open = { microphone: own.unmuteMyAudio, camera: own.unmuteMyVideo, screen: own.startShareScreen };
  const opening = open[source].call(own);
  await time.advance(500);
  track.stop();
  await time.advance(500);
  expect(await opening).toEqual(outcome);
  expect([isOn(), Object.values(own.wanted).map(({ value }) => value)]).toEqual([
    [false, false, false],
    [false, false, false],
  ]);
  expect(told.at(-1)).toMatch(/^(pause|close)Producer \w+1 [02]$/);
});

test('opens another microphone if the first is unplugged while the SFU resumes it', async () => {
  await own.unmuteMyAudio();
  await own.muteMyAudio();
  const unmuting = own.unmuteMyAudio();
  own.cmic.value?.track.value.onended?.(new Event('ended'));
  expect(await unmuting).toEqual(ok(undefined));
  expect([own.isMyAudioMuted.value, own.cmic.value?.id]).toEqual([false, 'mic2']);
});

test('opens the chosen camera after an outage that began while the user switched cameras', async () => {
  const [first, second] = [
    { deviceId: 'first', label: '' },
    { deviceId: 'second', label: '' },
  ] as MediaDeviceInfo[];
  videoInputs.value = [first!, second!];
  await own.unmuteMyVideo();
  let open = (_: MediaStreamTrack) => {};
  vi.mocked(capture.camera).mockReturnValueOnce(new Promise((resolve) => (open = resolve)));
  const switching = own.switchToNextCamera();
  await time.advance(0);
  outage = 5000;
  sending.closed = true;
  own.cwebcam.value?.close();
  const late = aTrack();
  open(late);
  expect(await switching).toEqual(ok(undefined));
  expect([own.cwebcam.value, own.wanted.webcam.value, late.readyState]).toEqual([undefined, true, 'ended']);
  sending.closed = false;
  await time.advance(5000);
  expect(own.cwebcam.value).toBeDefined();
  expect(capture.camera).toHaveBeenLastCalledWith(expect.anything(), 'second');
});

test('a dialog that never closes keeps nobody from sharing once that share is cancelled', async () => {
  const never = new Promise<never>(() => {});
  vi.mocked(capture.screen).mockReturnValueOnce(never);
  const first = own.startShareScreen();
  await time.advance(60_000);
  await own.stopShare();
  expect(await first).toEqual(ok(undefined));
  vi.mocked(background.executeInBackground).mockReturnValueOnce(never);
  const second = own.startShareScreen();
  await time.advance(10_000);
  expect(await second).toEqual(ok(undefined));
  expect(own.cscreen.value).toBeDefined();
});

test('a camera that a long outage has cut off is on again after it', async () => {
  await own.unmuteMyVideo();
  outage = 60_000;
  sending.closed = true;
  own.cwebcam.value?.close();
  await time.advance(59_000);
  expect(isOn()).toEqual([false, false, false]);
  await time.advance(1000);
  expect(isOn()).toEqual([false, true, false]);
});

test('a camera that nobody watches costs little, also when that was told before it stood', async () => {
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 0 });
  await own.unmuteMyVideo();
  events.emit('subscribedStatus', { producerId: 'other', subscribedStatus: 0 });
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 1 });
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 0 });
  /** From now on nobody could tell that it is watched. */
  connected.value = false;
  const [small, whole] = [{ scaleResolutionDownBy: 8 }, { scaleResolutionDownBy: 1 }];
  expect(encodings).toMatchObject([small, whole, small, whole]);
});
