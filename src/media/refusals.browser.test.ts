import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { clock } from '../core/clock';
import type { Producer } from '../sfu/Producer';
import type { Engine } from './Engine';
import { enter, live, patiently, port, rooms } from './rooms.testing';

const unplug = async (producer?: Producer) => void producer?.track.value.dispatchEvent(new Event('ended'));
const presses: ((own: Engine['own']) => Promise<unknown>)[] = [
  (own) => own.unmuteMyAudio(),
  (own) => own.muteMyAudio(),
  (own) => own.unmuteMyVideo(),
  (own) => own.muteMyVideo(),
  (own) => own.startShareScreen(),
  (own) => own.stopShare(),
  (own) => own.switchToNextCamera(),
  (own) => unplug(own.cmic.value),
  (own) => unplug(own.cwebcam.value),
];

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
      const failures = requests.map((method) => ({
        method,
        silent: random(10) === 0,
        delay: random(3) === 0 ? 1000 : 0,
        times: random(2),
      }));
      if (press >= 5) await commands.failSfu(port, ...failures);
      pressed.push(presses[random(presses.length)]!(own));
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
    for (const press of presses) void press(own);
    engine.leave(2);
  },
);
