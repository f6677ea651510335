/*
 * Presses random buttons of one member while requests to the SFU fail at random, then checks that
 * all views of the result agree. `li` presses and `zhang` watches. Once the presses have settled,
 * the buttons, the wanted sources, the SFU's record, the consumers of `zhang` and the live capture
 * tracks must match. The hooks of `rooms.testing` start and stop the SFU, reset the clock and
 * check that no track stays live.
 */
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { clock } from '../core/clock';
import type { Producer } from '../sfu/Producer';
import type { Engine } from './Engine';
import { enter, eventually, liveTracks, mediaArrives, port, rooms } from './rooms.testing';

/**
 * Stopping a track fires no `ended` event, so a lost device is imitated by dispatching one.
 * Without a producer this does nothing.
 */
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

/** Shortens all timeouts of 5 to 60 s to a tenth. */
function shortenTimeouts() {
  const { setTimeout: setTimer, clearTimeout: clearTimer } = window;
  clock.use({
    now: () => Date.now(),
    elapsed: () => performance.now(),
    // Both bounds are exclusive: 10 s becomes 1 s, but exactly 5 s stays.
    setTimer: (run, ms) => setTimer(run, ms > 5000 && ms < 60_000 ? ms / 10 : ms),
    clearTimer: (timer) => clearTimer(timer as number),
  });
}

const requests = [
  ...['produce', 'pauseProducer', 'resumeProducer', 'closeProducer'],
  ...['subscribeProduce', 'unsubscribeProduce', 'setConsumerPreferredLayers'],
  ...['createWebRtcTransport', 'connectWebRtcTransport', 'restartIce', 'getRouterRtpCapabilities'],
];

test.each([1, 2, 3])(
  'others receive exactly what the buttons show, after random presses and random failures of the SFU (seed %i)',
  async (seed) => {
    let state = seed;
    // The same seed gives the same draws: seed 1 starts with state 48271, so `random(10)` is 1.
    // The products stay below 2^53 and are thus exact.
    const random = (below: number) => {
      state = (state * 48271) % 2147483647;
      return state % below;
    };
    const zhang = await enter('zhang');
    // Not awaited, so that the first five presses happen during the join. `enter` adds the room
    // before its first `await`, so `rooms[1]` already exists.
    const joined = enter('li', { microphoneOn: seed % 2 === 0, cameraOn: seed % 2 === 1 });
    const li = rooms[1]!;
    const { engine } = li;
    const { own } = engine;
    const pressed = [];
    let watching = new AbortController();
    const watch = () => {
      watching.abort();
      watching = new AbortController();
      for (const views of [zhang.cameraViews, zhang.shareViews]) void views.add('li', 0, watching.signal);
    };
    for (let press = 0; press < 40; press++) {
      if (press === 5) {
        await joined;
        await Promise.all([own.unmuteMyAudio(), own.unmuteMyVideo()]);
        shortenTimeouts();
      }
      if (press === 20) await commands.restartSfu(port);
      const failures = requests.map((method) => ({
        method,
        silent: random(10) === 0,
        delay: random(3) === 0 ? 1000 : 0,
        times: random(2),
      }));
      if (press >= 5) await commands.failSfu(port, ...failures);
      // Not awaited, so presses can overlap.
      pressed.push(presses[random(presses.length)]!(own));
      watch();
      await new Promise((done) => setTimeout(done, random(100)));
    }
    await commands.failSfu(port);
    await Promise.all(pressed);
    watch();

    const shown = () => ({
      audio: !own.isMyAudioMuted.value,
      video: !!own.cwebcam.value,
      screen: !!own.cscreen.value,
    });
    const seen = zhang.getMember('li');
    // Reads everything anew on each attempt, as the states may settle at different times.
    await eventually(async () => {
      for (const room of rooms) expect(room.engine.connectionState.value).toBe('connected');
      const { audio_status, video_status, share_status } = await commands.sfuRecord(port, 'li');
      const reported = { audio: audio_status === 1, video: video_status === 1, screen: share_status === 1 };
      expect(reported).toEqual(shown());
      const { mic, webcam, screen } = own.wanted;
      expect(reported).toEqual({ audio: mic.value, video: webcam.value, screen: screen.value });
      expect([!!seen.videoConsumer.value, !!seen.screenConsumer.value]).toEqual([
        reported.video,
        reported.screen,
      ]);
      // `zhang` captures nothing, so any surplus track is one that `li` failed to stop.
      expect(liveTracks()).toHaveLength(
        [own.cmic.value, own.cwebcam.value, own.cscreen.value].filter(Boolean).length,
      );
    });
    for (const kind of ['audio', 'video', 'screen'] as const) {
      if (shown()[kind]) await mediaArrives(seen, kind);
    }
    // Leaves amid unfinished presses; `afterEach` then waits for captures still being opened.
    for (const press of presses) void press(own);
    engine.leave(2);
  },
);
