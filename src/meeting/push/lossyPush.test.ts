import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CreateMeetModel } from '../../api/records/meeting';
import type { MemberDataModel } from '../../api/records/member';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import type { Meeting } from '../Meeting';
import { memberList, respond, success } from '../service.testing';
import { aMeeting } from '../testing';
import type { MessageDataModel } from './message';

/** A random number generator with a seed. Each call returns an integer below `limit`. */
function randomNumbers(seed: number) {
  let state = seed;
  return (limit: number) => {
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}

/** A service that creates random events and keeps all push messages. */
class BusyService {
  readonly log: MessageDataModel[] = [];
  readonly members = new Map<string, MemberDataModel>([['self', { memid: 'self', mem_type: 1, role: 1 }]]);
  readonly info: CreateMeetModel = { uuid: 'U', settings: {}, conf_seq: 0, local_recording_num: 0 };
  mem_seq = 0;

  constructor(private random: (limit: number) => number) {}

  createEvent(): MessageDataModel {
    return this.random(4) ? this.#memberEvent() : this.#meetingEvent();
  }

  #meetingEvent(): MessageDataModel {
    const value = this.random(2);
    const { info } = this;
    if (value && this.random(2)) {
      info.local_recording_num!++;
      return this.#push('conf.local_recording_started', {});
    }
    if (info.local_recording_num && this.random(2)) {
      info.local_recording_num--;
      return this.#push('conf.local_recording_stoped', {});
    }
    const key = ['is_lock', 'chat_priviledge_type', 'water_mark_mode'][this.random(3)]!;
    Object.assign(info.settings!, { [key]: value });
    return this.#push('conf.setting_changed', { settings: { [key]: value } });
  }

  #memberEvent(): MessageDataModel {
    const memid = `m${this.random(60)}`;
    const person = this.members.get(memid);
    if (!person) {
      const newcomer = { memid, username: `${memid}#${this.mem_seq}`, mem_type: 1, role: 3 };
      this.members.set(memid, newcomer);
      return this.#push('user.joined', { memlist: [newcomer] }, true);
    }
    const change = (event: string, changes: MemberDataModel) => {
      Object.assign(person, changes);
      return this.#push(event, { memlist: [{ memid, ...changes }] }, true);
    };
    const value = this.random(2);
    switch (this.random(6)) {
      case 0:
        this.members.delete(memid);
        return this.#push('user.left', { memlist: [{ memid }] }, true);
      case 1:
        return change('user.audio_changed', { audio_status: value, audio_type: 1 });
      case 2:
        return change('user.video_changed', { video_status: value, video_type: 1 });
      case 3:
        return change('user.role_changed', { role: 2 + value });
      case 4:
        return change('user.spotlight_changed', { is_spotlight: value, spotlight_seq: this.mem_seq });
      default:
        return change('user.name_changed', { username: `${memid}#${this.mem_seq}` });
    }
  }

  #push(event: string, payload: object, ofMember = false): MessageDataModel {
    const number = ofMember ? { mem_seq: ++this.mem_seq } : { seq: ++this.info.conf_seq! };
    const message = JSON.parse(JSON.stringify({ event, payload, uuid: 'U', ...number }));
    this.log.push(message);
    return message;
  }

  respond(url: URL) {
    if (url.pathname.endsWith('/participants')) {
      return [{ mem_seq: this.mem_seq, memlist: [...this.members.values()] }];
    }
    if (!url.pathname.endsWith('/msg')) return [this.info];
    const sequence = url.searchParams.get('sort') === 'content.seq' ? 'seq' : 'mem_seq';
    const last = Number(/\+(\d+)/.exec(url.searchParams.get('filter')!)![1]);
    return this.log.filter((message) => message[sequence]! > last).map((content) => ({ content }));
  }
}

const stateOf = ({ members, meetingInfo }: Meeting) => ({
  members: members.memberList.value.map(({ memid, username, role, audio_status, video_status }) =>
    [memid, username, role, audio_status, video_status].join(),
  ),
  mainView: members.mainMember.value.memid,
  settings: meetingInfo.value.settings,
  recordings: meetingInfo.value.local_recording_num,
});

beforeEach(() => {
  AppConfig.api = 'http://localhost';
});
afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

test('10,000 events with lost, repeated and reordered messages lead to the same state as in order', async () => {
  const random = randomNumbers(7);
  const service = new BusyService(random);
  let fetched = 0;
  let reloaded = 0;
  vi.stubGlobal('fetch', async (address: string) => {
    const url = new URL(address);
    if (url.pathname.endsWith('/msg')) fetched++;
    else reloaded++;
    return { status: 200, text: async () => JSON.stringify({ result: 0, data: service.respond(url) }) };
  });
  const time = new TestTime();

  const [inOrder, lossy] = [aMeeting(), aMeeting()];
  for (const { members } of [inOrder, lossy]) members.add([...service.members.values()]);
  let delayed: MessageDataModel[] = [];
  let lostCount = 0;
  for (let count = 0; count < 10_000; count++) {
    const message = service.createEvent();
    inOrder.inbox.receive([message]);
    if (lostCount-- > 0) continue;
    if (random(500) === 0) lostCount = 100 + random(200);
    const fault = random(20);
    if (fault === 0) continue;
    if (fault === 1) delayed.push(message);
    else {
      lossy.inbox.receive(fault === 2 ? [message, message] : [message, ...delayed]);
      delayed = [];
    }
    if (random(30) === 0) await time.advance(1000);
  }
  // the last messages must arrive, otherwise the client doesn't notice that others are missing
  for (const sequence of ['seq', 'mem_seq'] as const) {
    lossy.inbox.receive(service.log.filter((message) => message[sequence]).slice(-1));
  }
  await time.advance(60_000);
  expect(stateOf(lossy)).toEqual(stateOf(inOrder));

  expect(fetched).toBeGreaterThan(100);
  expect(reloaded).toBeGreaterThan(5);
});

test('reloads the members at most every 10 s if the service skips numbers all the time', async () => {
  const time = new TestTime();
  const { inbox, members } = aMeeting();
  let requests = 0;
  const list = () => {
    requests++;
    return memberList({ memid: 'self', mem_type: 1 }, { memid: 'B', mem_type: 1 });
  };
  respond({ '/participants': list, '/msg': success() });
  for (let mem_seq = 2; mem_seq <= 400; mem_seq += 2) {
    inbox.receive([{ event: 'user.joined', uuid: 'U', mem_seq, payload: {} }]);
    await time.advance(100);
  }
  await time.advance(10_000);
  expect(members.memberList.value).toHaveLength(2);
  expect(requests).toBeLessThan(6);
});
