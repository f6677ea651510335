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

const rejection = failed({ code: 403, reason: '' });
const noResponse = failed({ code: NO_RESPONSE, reason: '' });

let time: TestTime;
let own: OwnMedia;
/** The SFU's next responses. After them, it accepts every request. */
let responses: unknown[];
/** The requests to the SFU, as "method producerId status". */
let sent: string[];
let connected: ReturnType<typeof signal<boolean>>;
let encodings: unknown[];
let events: Events<SignalEvents>;
let producerCount: number;
let sending: { produce: typeof produce; closed: boolean };
/** Resolves when the SFU responds to "produce". */
let produceResponse: Promise<unknown>;
let abortController: AbortController;
/** The time in ms until a new transport replaces a closed one. */
let replacementDelayMs: number;
const videoInputs = signal<MediaDeviceInfo[]>([]);

async function whenOpen(_side: string, abortSignal: AbortSignal, timeoutMs = 10_000) {
  await clock.sleep(Math.min(replacementDelayMs, timeoutMs), abortSignal);
  if (replacementDelayMs > timeoutMs) throw new Error('no transport');
  return sending;
}

function createTrack(name = '') {
  const track = {
    enabled: true,
    muted: false,
    readyState: 'live',
    clone: () => createTrack(`${name} again`),
    getSettings: () => ({ deviceId: 'first' }),
    name,
  };
  return Object.assign(track, { stop: () => (track.readyState = 'ended') }) as unknown as MediaStreamTrack;
}

/** Replaces `SendTransport.produce`, and sends nothing. */
async function produce({ source, appData, track }: ProduceOptions) {
  const abortController = new AbortController();
  sent.push(`produce ${source}`);
  await produceResponse;
  const paused = signal(!track.enabled);
  const pause = (isPaused: boolean) => {
    paused.value = isPaused;
    track.enabled = !isPaused;
  };
  return {
    ...{
      id: `${source}${++producerCount}`,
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
  sent.push(`${method} ${data.producerId} ${audio_status ?? video_status ?? share_status}`);
  return responses.shift() ?? ok({});
}

beforeEach(() => {
  time = new TestTime();
  events = new Events();
  connected = signal(true);
  responses = [];
  sent = [];
  encodings = [];
  producerCount = 0;
  replacementDelayMs = 0;
  sending = { produce, closed: false };
  produceResponse = Promise.resolve();
  abortController = new AbortController();
  const device = { canProduce: () => true, rtpCapabilities: { codecs: [{ mimeType: 'video/VP9' }] } };
  for (const source of ['microphone', 'camera', 'screen'] as const) {
    vi.spyOn(capture, source).mockImplementation(async () => createTrack(source));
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
  ['that the microphone is off', [new Promise(() => {})]],
  ['that closes a microphone which the SFU rejects', [ok({}), rejection, ok({}), new Promise(() => {})]],
])('a report %s holds up the next request for at most 5 s', async (_, next) => {
  await own.unmuteMyAudio();
  responses = [...next];
  void own.muteMyAudio();
  void own.unmuteMyAudio();
  await time.advance(4999);
  expect(isOn()).toEqual([false, false, false]);
  await time.advance(1);
  expect(isOn()).toEqual([true, false, false]);
});

test.each([
  ['with an error', rejection],
  ['with status 1', ok({ status: 1 })],
  ['with no response', noResponse],
])(
  'switches everything off at once, and retries the requests that the SFU answers %s',
  async (_, response) => {
    await Promise.all([own.unmuteMyAudio(), own.unmuteMyVideo(), own.startShareScreen()]);
    expect(isOn()).toEqual([true, true, true]);
    sent = [];
    responses = [response, response, response];
    const pressed = [own.muteMyAudio(), own.muteMyVideo(), own.stopShare()];
    expect(isOn()).toEqual([false, false, false]);
    expect(await Promise.all(pressed)).toEqual([ok(undefined), ok(undefined), ok(undefined)]);
    const reports = ['pauseProducer mic1 2', 'closeProducer webcam2 2', 'closeProducer screen3 0'];
    await time.advance(0);
    expect(sent).toEqual(reports);
    await time.advance(2000);
    expect(sent).toEqual([...reports, ...reports]);
    await time.advance(600_000);
    expect(sent).toHaveLength(6);
  },
);

test('sends no requests during an outage, and keeps the microphone on if the user unmutes it afterwards', async () => {
  await own.unmuteMyAudio();
  connected.value = false;
  responses = [noResponse];
  await own.muteMyAudio();
  await time.advance(30_000);
  expect(sent).toEqual(['produce mic', 'pauseProducer mic1 2']);
  expect(await own.unmuteMyVideo()).toEqual(failed('操作出错，请稍后再试'));
  connected.value = true;
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
  await time.advance(30_000);
  expect(sent.slice(2)).toEqual(['resumeProducer mic1 1']);
  expect(isOn()).toEqual([true, false, false]);
});

test('reports the new camera as on when it repeats the request to close the previous one', async () => {
  await own.unmuteMyVideo();
  responses = [rejection];
  await own.muteMyVideo();
  await own.unmuteMyVideo();
  await time.advance(2000);
  expect(sent.slice(1)).toEqual(['closeProducer webcam1 2', 'produce webcam', 'closeProducer webcam1 1']);
});

test('captures the camera once if the user switches it on twice', async () => {
  vi.mocked(capture.camera).mockClear();
  const opened = own.unmuteMyVideo();
  expect(await Promise.all([opened, own.unmuteMyVideo()])).toEqual([ok(undefined), ok(undefined)]);
  expect(capture.camera).toHaveBeenCalledOnce();
});

test('keeps the microphone off if it is switched off while it is being opened or resumed', async () => {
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
  expect(sent).toEqual([]);

  await own.unmuteMyAudio();
  await own.muteMyAudio();
  await time.advance(0);
  let respond = (_: unknown) => {};
  responses = [new Promise((done) => (respond = done))];
  const resuming = own.unmuteMyAudio();
  await time.advance(0);
  events.emit('producerPaused', {});
  respond(ok({}));
  await resuming;
  await time.advance(0);
  expect(isOn()).toEqual([false, false, false]);
  expect(sent.at(-1)).toBe('pauseProducer mic1 2');
});

test('creates a new producer if the SFU rejects "resumeProducer", and stays muted if it does not respond', async () => {
  await own.unmuteMyAudio();
  await own.muteMyAudio();
  await time.advance(0);
  responses = [noResponse];
  expect(await own.unmuteMyAudio()).toEqual(failed('打开麦克风失败'));
  expect(own.isMyAudioMuted.value).toBe(true);
  await time.advance(0);
  expect(sent.slice(-2)).toEqual(['resumeProducer mic1 1', 'pauseProducer mic1 2']);
  responses = [rejection];
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
  const reports = ['pauseProducer mic1 2', 'closeProducer mic1 2'];
  expect(sent.slice(-4)).toEqual(['resumeProducer mic1 1', ...reports, 'produce mic']);
});

test.each([
  ['NotAllowedError', '无麦克风权限, 无法使用麦克风'],
  ['NotFoundError', '没有找到麦克风设备'],
  ['NotReadableError', '打开麦克风失败'],
])('opens the microphone at the second attempt if the first fails with %s', async (name, error) => {
  vi.mocked(capture.microphone).mockRejectedValueOnce(Object.assign(new Error('no'), { name }));
  expect(await own.unmuteMyAudio()).toEqual(failed(error));
  expect(await own.unmuteMyAudio()).toEqual(ok(undefined));
});

test('continues a share after its transport was replaced, without asking for the screen again', async () => {
  const lost: string[] = [];
  own.events.on('lost', (text) => lost.push(text));
  const captureImages = async () => createTrack(`images ${++producerCount}`);
  const shown = () => (own.cscreen.value?.track.value as unknown as { name: string } | undefined)?.name;
  const replaceTransport = async () => {
    sending.closed = true;
    own.cscreen.value?.close();
    sending.closed = false;
    const kept = own.wanted.screen.value;
    await time.advance(0);
    return kept && shown();
  };
  await own.startShareImage(captureImages);
  expect(await replaceTransport()).toBe('images 3');
  await own.stopShare();

  await own.startShareScreen();
  const first = own.cscreen.value?.track.value;
  expect(await replaceTransport()).toContain('screen again');
  const second = own.cscreen.value?.track.value;
  replacementDelayMs = 200_000;
  expect(await replaceTransport()).toBeUndefined();
  expect(lost).toEqual([]);
  await time.advance(200_000);
  expect(lost).toEqual(['共享已中断，请重新共享']);
  expect([first?.readyState, second?.readyState, own.wanted.screen.value]).toEqual(['ended', 'ended', false]);
});

test('sends no media until the SFU responds to "produce", and reports no failure if the user switches off before', async () => {
  const tracks: MediaStreamTrack[] = [];
  for (const source of ['microphone', 'camera', 'screen'] as const) {
    vi.mocked(capture[source]).mockImplementationOnce(async () => tracks[tracks.push(createTrack()) - 1]!);
  }
  const wanted = () => Object.values(own.wanted).map(({ value }) => value);
  const isSending = () => tracks.map(({ enabled, readyState }) => enabled && readyState === 'live');
  let respond = (_: unknown) => {};
  let reject = respond;
  const delayResponse = () => {
    produceResponse = new Promise((yes, no) => ([respond, reject] = [yes, no]));
  };
  delayResponse();
  const on = [own.unmuteMyAudio(), own.unmuteMyVideo(), own.startShareScreen()];
  await time.advance(0);
  expect([wanted(), isOn(), isSending()]).toEqual([
    Array(3).fill(true),
    Array(3).fill(false),
    Array(3).fill(false),
  ]);
  expect(await own.muteMyVideo()).toEqual(ok(undefined));
  respond(undefined);
  expect(await Promise.all(on)).toEqual(Array(3).fill(ok(undefined)));
  expect([wanted(), isOn(), isSending()]).toEqual(Array(3).fill([true, false, true]));

  delayResponse();
  const opening = own.unmuteMyVideo();
  await time.advance(0);
  abortController.abort();
  reject(new Error('closed'));
  expect(await opening).toEqual(ok(undefined));
});

test('shows the microphone as muted while the system mutes it', async () => {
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

test('keeps a prepared microphone off if the user mutes it before the room is joined', async () => {
  vi.stubGlobal('navigator', {});
  const track = createTrack();
  vi.mocked(capture.microphone).mockResolvedValueOnce(track);
  own.prepare(sources.microphone);
  own.prepare(sources.camera);
  await time.advance(0);
  expect(await own.muteMyAudio()).toEqual(ok(undefined));
  await Promise.all([own.publishPrepared(sources.microphone), own.publishPrepared(sources.camera)]);
  expect([isOn(), track.readyState]).toEqual([[false, true, false], 'ended']);

  vi.mocked(capture.microphone).mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  own.prepare(sources.microphone);
  await own.publishPrepared(sources.microphone);
  expect([isOn()[0], own.wanted.mic.value]).toEqual([false, false]);

  own.prepare(sources.microphone);
  await own.publishPrepared(sources.microphone);
  await own.muteMyAudio();
  await own.unmuteMyAudio();
  expect([isOn()[0], own.cmic.value?.track.value.readyState]).toEqual([true, 'live']);
  vi.unstubAllGlobals();
});

test('reports no failure if the user closes the dialog that asks for a screen', async () => {
  vi.mocked(capture.screen).mockResolvedValueOnce(undefined);
  expect(await own.startShareScreen()).toEqual(ok(undefined));
  expect([own.cscreen.value, own.wanted.screen.value]).toEqual([undefined, false]);
  await own.startShareScreen();
  expect(isOn()).toEqual([false, false, true]);
});

test('opens another microphone when the headset is unplugged, and emits "lost" if none works', async () => {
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
  // no error, because the user may have ended the share with the browser's own button
  ['screen', ok(undefined)],
] as const)('shows the %s as off if it ends while the SFU handles "produce"', async (source, outcome) => {
  const track = createTrack();
  vi.mocked(capture[source]).mockResolvedValueOnce(track);
  produceResponse = clock.sleep(1000);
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
  expect(sent.at(-1)).toMatch(/^(pause|close)Producer \w+1 [02]$/);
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
  replacementDelayMs = 5000;
  sending.closed = true;
  own.cwebcam.value?.close();
  const late = createTrack();
  open(late);
  expect(await switching).toEqual(ok(undefined));
  expect([own.cwebcam.value, own.wanted.webcam.value, late.readyState]).toEqual([undefined, true, 'ended']);
  sending.closed = false;
  await time.advance(5000);
  expect(own.cwebcam.value).toBeDefined();
  expect(capture.camera).toHaveBeenLastCalledWith(expect.anything(), 'second');
});

test('can share again if the dialog of the first share never closes and the user cancels that share', async () => {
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

test('can share again if the user stops a share before the SFU responds to "produce"', async () => {
  let respond = () => {};
  produceResponse = new Promise<void>((done) => {
    respond = done;
  });
  void own.startShareScreen();
  await time.advance(0);
  void own.stopShare();
  const again = own.startShareScreen();
  respond();
  expect([await again, isOn()]).toEqual([ok(undefined), [false, false, true]]);
});

test('opens the camera again after a long outage', async () => {
  await own.unmuteMyVideo();
  replacementDelayMs = 60_000;
  sending.closed = true;
  own.cwebcam.value?.close();
  await time.advance(59_000);
  expect(isOn()).toEqual([false, false, false]);
  await time.advance(1000);
  expect(isOn()).toEqual([false, true, false]);
});

test('lowers the camera quality while no member subscribes, also if the notification comes before the producer exists', async () => {
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 0 });
  await own.unmuteMyVideo();
  // another camera changes nothing, otherwise the last line would find more encodings
  events.emit('subscribedStatus', { producerId: 'other', subscribedStatus: 1 });
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 0 });
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 1 });
  events.emit('subscribedStatus', { producerId: 'webcam1', subscribedStatus: 0 });
  // normal quality, because a disconnected client would miss that a member subscribes again
  connected.value = false;
  const [small, whole] = [{ scaleResolutionDownBy: 8 }, { scaleResolutionDownBy: 1 }];
  expect(encodings).toMatchObject([small, whole, small, whole]);
});
