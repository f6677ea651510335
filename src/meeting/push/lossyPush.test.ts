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

/** The same numbers in every run. */
function dice(seed: number) {
  let state = seed;
  return (sides: number) => {
    state = (state * 48271) % 2147483647;
    return state % sides;
  };
}

type People = Map<string, MemberDataModel>;

/** A service on which something happens all the time; it keeps all messages. */
class BusyService {
  readonly log: MessageDataModel[] = [];
  readonly people: People = new Map([['self', { memid: 'self', mem_type: 1, role: 1 }]]);
  readonly info: CreateMeetModel = { uuid: 'U', settings: {}, conf_seq: 0, local_recording_num: 0 };
  mem_seq = 0;

  constructor(private roll: (sides: number) => number) {}

  happen(): MessageDataModel {
    return this.roll(4) ? this.#memberEvent() : this.#meetingEvent();
  }

  #meetingEvent(): MessageDataModel {
    const value = this.roll(2);
    const { info } = this;
    if (value && this.roll(2)) {
      info.local_recording_num!++;
      return this.#tell('conf.local_recording_started', {});
    }
    if (info.local_recording_num && this.roll(2)) {
      info.local_recording_num--;
      return this.#tell('conf.local_recording_stoped', {});
    }
    const key = ['is_lock', 'chat_priviledge_type', 'water_mark_mode'][this.roll(3)]!;
    Object.assign(info.settings!, { [key]: value });
    return this.#tell('conf.setting_changed', { settings: { [key]: value } });
  }

  #memberEvent(): MessageDataModel {
    const memid = `m${this.roll(60)}`;
    const person = this.people.get(memid);
    if (!person) {
      const newcomer = { memid, username: `${memid}#${this.mem_seq}`, mem_type: 1, role: 3 };
      this.people.set(memid, newcomer);
      return this.#tell('user.joined', { memlist: [newcomer] }, true);
    }
    const change = (event: string, changes: MemberDataModel) => {
      Object.assign(person, changes);
      return this.#tell(event, { memlist: [{ memid, ...changes }] }, true);
    };
    const value = this.roll(2);
    switch (this.roll(6)) {
      case 0:
        this.people.delete(memid);
        return this.#tell('user.left', { memlist: [{ memid }] }, true);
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

  #tell(event: string, payload: object, ofMember = false): MessageDataModel {
    const number = ofMember ? { mem_seq: ++this.mem_seq } : { seq: ++this.info.conf_seq! };
    const message = JSON.parse(JSON.stringify({ event, payload, uuid: 'U', ...number }));
    this.log.push(message);
    return message;
  }

  answer(url: URL) {
    if (url.pathname.endsWith('/participants')) {
      return [{ mem_seq: this.mem_seq, memlist: [...this.people.values()] }];
    }
    if (!url.pathname.endsWith('/msg')) return [this.info];
    const row = url.searchParams.get('sort') === 'content.seq' ? 'seq' : 'mem_seq';
    const last = Number(/\+(\d+)/.exec(url.searchParams.get('filter')!)![1]);
    return this.log.filter((message) => message[row]! > last).map((content) => ({ content }));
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

test('10,000 events with drops, repeats and swaps end in the same state as in order', async () => {
  const roll = dice(7);
  const service = new BusyService(roll);
  let fetched = 0;
  let reloaded = 0;
  vi.stubGlobal('fetch', async (address: string) => {
    const url = new URL(address);
    if (url.pathname.endsWith('/msg')) fetched++;
    else reloaded++;
    return { status: 200, text: async () => JSON.stringify({ result: 0, data: service.answer(url) }) };
  });
  const time = new TestTime();

  const [inOrder, lossy] = [aMeeting(), aMeeting()];
  for (const { members } of [inOrder, lossy]) members.add([...service.people.values()]);
  let held: MessageDataModel[] = [];
  let silent = 0;
  for (let count = 0; count < 10_000; count++) {
    const message = service.happen();
    inOrder.inbox.receive([message]);
    if (silent-- > 0) continue;
    if (roll(500) === 0) silent = 100 + roll(200);
    const fate = roll(20);
    if (fate === 0) continue;
    if (fate === 1) held.push(message);
    else {
      lossy.inbox.receive(fate === 2 ? [message, message] : [message, ...held]);
      held = [];
    }
    if (roll(30) === 0) await time.advance(1000);
  }
  /** What was lost at the very end shows with the next message of its row. */
  for (const row of ['seq', 'mem_seq'] as const) {
    lossy.inbox.receive(service.log.filter((message) => message[row]).slice(-1));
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
