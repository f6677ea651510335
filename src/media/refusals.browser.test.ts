import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { clock } from '../core/clock';
import type { Producer } from '../sfu/Producer';
import type { Engine, JoinMeetingOptions } from './Engine';
import type { RoomClientRepository } from './RoomClientRepository';
import { arrives, enter, live, patiently, port, rooms } from './rooms.testing';
import { sources } from './sources';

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

/** Somebody who enters the room anew, with what was on, as often as the SFU has forgotten them. */
function member(name: string, options?: Partial<JoinMeetingOptions>) {
  const one = { room: undefined as unknown as RoomClientRepository, joined: Promise.resolve() };
  const come = (how?: Partial<JoinMeetingOptions>): Promise<void> => {
    const coming = enter(name, how);
    one.room = rooms.at(-1)!;
    const { engine } = one.room;
    engine.events.on('released', () => {
      const { mic, webcam } = engine.own.wanted;
      const on = { microphoneOn: mic.value, cameraOn: webcam.value };
      engine.leave();
      void come(on);
    });
    one.joined = coming.then(() => {
      if (engine.connectionState.value === 'disconnected') return come(how);
      return engine.own.begin(sources.screen, true);
    });
    return one.joined;
  };
  void come(options);
  return one;
}

test.each([1, 2, 3])(
  'whatever is pressed and however the SFU fails, others receive what the buttons show (%i)',
  async (seed) => {
    let state = seed;
    const random = (below: number) => {
      state = (state * 48271) % 2147483647;
      return state % below;
    };
    const zhang = member('zhang');
    await zhang.joined;
    const li = member('li', { microphoneOn: seed % 2 === 0, cameraOn: seed % 2 === 1 });
    const pressed = [];
    let looking = new AbortController();
    const look = () => {
      looking.abort();
      looking = new AbortController();
      for (const views of [zhang.room.cameraViews, zhang.room.shareViews])
        void views.add('li', 0, looking.signal);
    };
    for (let press = 0; press < 40; press++) {
      const { own } = li.room.engine;
      if (press === 5) {
        await li.joined;
        await Promise.all([own.unmuteMyAudio(), own.unmuteMyVideo()]);
        loseLittleTime();
      }
      if (press === 20) await commands.restartSfu(port);
      const failures = requests.map((method) => ({
        method,
        silent: random(10) === 0,
        delay: random(3) === 0 ? 1000 : 0,
        times: random(2),
      }));
      if (press >= 5) await commands.failSfu(port, ...failures);
      pressed.push(presses[random(presses.length)]!(own));
      look();
      await new Promise((done) => setTimeout(done, random(100)));
    }
    await commands.failSfu(port);
    await Promise.all(pressed);
    /** Both have noticed that they were forgotten. */
    await patiently(() => expect([zhang.room, li.room]).not.toContain(rooms[0]));
    await patiently(() => expect([zhang.room, li.room]).not.toContain(rooms[1]));
    await Promise.all([zhang.joined, li.joined]);
    look();

    const { engine } = li.room;
    const { own } = engine;
    const shown = () => ({
      audio: !own.isMyAudioMuted.value,
      video: !!own.cwebcam.value,
      screen: !!own.cscreen.value,
    });
    const seen = zhang.room.getMember('li');
    await patiently(async () => {
      expect(engine.connectionState.value).toBe('connected');
      const { audio_status, video_status, share_status } = await commands.sfuRecord(port, 'li');
      const told = { audio: audio_status === 1, video: video_status === 1, screen: share_status === 1 };
      expect(told).toEqual(shown());
      expect([!!seen.videoConsumer.value, !!seen.screenConsumer.value]).toEqual([told.video, told.screen]);
      expect(live()).toHaveLength(
        [own.cmic.value, own.cwebcam.value, own.cscreen.value].filter(Boolean).length,
      );
    });
    for (const kind of ['audio', 'video', 'screen'] as const) {
      if (shown()[kind]) await arrives(seen, kind);
    }
    for (const press of presses) void press(own);
    engine.leave(2);
  },
);
