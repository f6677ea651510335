import type { Signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { JoinType } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import type { JoinMeetingOptions } from '../media/Engine';
import { webSocketManager } from './push/WebSocketManager';
import { answer, data, people, SELF } from './service.testing';
import type { Over } from './stage';
import { comesIn, emptyRoom } from './testing';

let time: TestTime;
beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
  vi.spyOn(webSocketManager, 'renew').mockImplementation(() => webSocketManager.events.emit('connected'));
  webSocketManager.socketStatus.value = 'connected';
});
afterEach(() => {
  clock.use();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

type Random = (below: number) => number;
function dice(seed: number): Random {
  let state = seed * 7919 + 1;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

const BUSY = { result: 500, msg: '系统繁忙' };
const NOT_HERE = { result: 303403, msg: '您不在该会议中' };
const GONE = { result: 303001, msg: '会议不存在' };
const GROUP = { uuid: 'G', name: '一组' };
const ME = { ...SELF, group_uuid: 'G' };

/** A service that knows where somebody is, and tells it when it is in the mood to. */
class MoodyService {
  room = 'U';
  mem_type = MemType.meeting;
  isMoody = false;
  hasGroup = true;
  #oddAt = 0;

  constructor(
    private random: Random,
    private askedFrom: () => string,
  ) {}

  /** What it says in place of an answer: it is busy, or silent, or once has a list without them. */
  #mood(isList: boolean) {
    if (isList && clock.elapsed() - this.#oddAt > 10_000 && this.random(4) === 0) {
      this.#oddAt = clock.elapsed();
      return { reply: people({ memid: 'B', mem_type: 1 }) };
    }
    return [undefined, { reply: BUSY }, { reply: undefined }, undefined, undefined][this.random(5)];
  }

  details = (uuid: string) =>
    uuid === 'G'
      ? { uuid, conf_type: 5, group: { master_uuid: 'U', state: 3 } }
      : { uuid, conf_type: 1, accid: '', capacity: 9, group: { state: 3, group_list_info: [GROUP] } };

  /** What the join reply says, also the one that is pushed. */
  reply() {
    const isWaiting = this.mem_type === MemType.waiting;
    return {
      conf: this.details(this.room),
      mem: { ...ME, mem_type: this.mem_type },
      join_param: { join_type: isWaiting ? JoinType.waitingRoom : JoinType.join },
    };
  }

  sendTo(room: string, mem_type: MemType) {
    this.room = room;
    this.mem_type = mem_type;
  }

  listen() {
    const moody = (isList: boolean, reply: (body: Record<string, unknown>) => object) => {
      return (body: Record<string, unknown>) => {
        // nobody waits longer than half a minute
        const isMoody = this.isMoody && clock.elapsed() % 40_000 < 20_000;
        const mood = isMoody ? this.#mood(isList) : undefined;
        return mood ? mood.reply : reply(body);
      };
    };
    const listOf = (uuid: string) => () =>
      people(
        { memid: 'B', mem_type: 1 },
        ...(this.room === uuid ? [{ ...ME, mem_type: this.mem_type }] : []),
      );
    answer({
      '/conferences/join': moody(false, ({ uuid }) => {
        if (uuid === 'G' && !this.hasGroup) return GONE;
        if (this.mem_type === MemType.meeting) this.room = String(uuid);
        return data(this.reply());
      }),
      '/join-conference': moody(false, () => data({ wss_url: 'W' })),
      '/U/participants': moody(true, listOf('U')),
      '/G/participants': moody(true, () => (this.hasGroup ? listOf('G')() : GONE)),
      '/U/get': moody(true, () => (this.room ? data(ME) : data())),
      '/U': moody(false, () => data(this.details('U'))),
      '/G': moody(false, () => (this.hasGroup ? data(this.details('G')) : GONE)),
      '/msg': moody(false, () =>
        this.mem_type === MemType.waiting || this.room !== this.askedFrom() ? NOT_HERE : data(),
      ),
    });
  }
}

/** What happens to somebody in a meeting, for a number of turns; answers where they are, and where they belong. */
async function livesThrough(seed: number) {
  const random = dice(seed);
  const pauses = dice(seed + 1);
  vi.spyOn(Math, 'random').mockImplementation(() => pauses(1000) / 1000);
  const service = new MoodyService(random, () => here().uuid);
  service.listen();
  let options: JoinMeetingOptions;
  const openRoom = () => {
    const room = emptyRoom();
    const joinMeetingWithParams = async (given: JoinMeetingOptions) => {
      options = given;
      if (service.isMoody && random(4) === 0)
        (room.engine.connectionState as Signal<string>).value = 'disconnected';
    };
    return Object.assign(room, { joinMeetingWithParams });
  };
  const { way } = comesIn(service.reply(), openRoom);
  await time.advance(1000);
  const here = () => way.room.value!;
  /** Gets lost, or comes without all that it should tell. */
  const push = (event: string, payload: object = {}, more: object = { uuid: 'U' }) =>
    random(3) && here().inbox.receive([{ event, ...more, payload: random(4) ? { ...payload } : {} }]);
  let seq = 0;

  const events: (() => unknown)[] = [
    () => webSocketManager.events.emit('connected'),
    () => here().joinMeetingGroupDiscussion(GROUP),
    () => here().backMainMeeting(),
    () => here().turnBack(),
    () => options.findRoom(false),
    /** An earlier request arrives only now. */
    () => {
      const isInside = service.mem_type === MemType.meeting && here().stage.value.name === 'inMeeting';
      if (service.hasGroup && isInside) service.room = 'G';
    },
    () => push('conf.group_open', {}, { uuid: here().uuid, seq: ++seq }),
    () => {
      if (random(3)) return;
      service.hasGroup = false;
      push('conf.ended', {}, { uuid: 'G' });
      if (service.room === 'G') service.room = here().uuid === 'G' && random(2) ? '' : 'U';
    },
    /** Which leaves no room for doubt: then the service has to tell the truth. */
    async () => {
      service.isMoody = false;
      void options.findRoom(true);
      await time.advance(60_000);
      service.isMoody = true;
    },
    () => {
      service.sendTo('U', MemType.waiting);
      push('require.join_waiting_room', service.reply());
    },
    () => {
      if (service.mem_type !== MemType.waiting) return;
      service.sendTo('U', MemType.meeting);
      push('require.join_meeting', service.reply());
    },
  ];
  service.isMoody = true;
  for (let turn = 0; turn < 12; turn++) {
    const happening = events[random(events.length)]!();
    if (happening instanceof Promise && !service.isMoody) await happening;
    await time.advance(random(3) ? random(8000) : random(500));
  }
  service.isMoody = false;
  await time.advance(120_000);
  const { stage, uuid } = here();
  const { name, message } = stage.value as Over;
  here().leaveMeeting();
  return {
    is: [uuid, message ?? name],
    belongs: [service.room, service.mem_type === MemType.waiting ? 'waitingRoom' : 'inMeeting'],
  };
}

test('as long as the service has somebody in a meeting, they end there, whatever happened meanwhile', async () => {
  const lost: string[] = [];
  for (let seed = 1; seed <= 300; seed++) {
    const { is, belongs } = await livesThrough(seed);
    const hasTurnedBack = is.includes('离开会议');
    if (!hasTurnedBack && String(is) !== String(belongs)) lost.push(`${seed}: ${is}, not ${belongs}`);
  }
  expect(lost).toEqual([]);
});
