import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { JoinType } from '../api/records/meeting';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { meetingManager } from './MVMeetingManager';
import { webSocketManager } from './push/WebSocketManager';
import { SELF, success } from './service.testing';

let time: TestTime;
/** The numbers of the meetings that the client has asked to join. */
let requested: string[];
/** The time until the service responds to a join request. */
let responseMs: number;
/** Further fields of the meeting in the response. */
let rules: object;

beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
  requested = [];
  rules = {};
  // without a sign-in, no push channel is opened
  userDefault.sessionid.value = undefined;
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => [], addEventListener() {} } });
  vi.stubGlobal('fetch', async (url: string, { body = '{}' }: { body?: string } = {}) => {
    if (!url.endsWith('/conferences/join')) return new Promise(() => {});
    const { confid } = JSON.parse(body);
    requested.push(confid);
    await clock.sleep(responseMs);
    const join_param = { join_type: JoinType.waitingRoom };
    const reply = success({ conf: { uuid: confid, ...rules }, mem: SELF, join_param });
    return { status: 200, text: async () => JSON.stringify(reply) };
  });
});

afterEach(() => {
  meetingManager.current.value?.leaveMeeting();
  clock.use();
  vi.unstubAllGlobals();
});

const join = (confid: string) =>
  void meetingManager.joinMeeting(
    { confid, password: '', username: '' },
    { muteOnJoin: true, videoOffOnJoin: true },
  );

test('after a cancelled join, sends the next one once the service has had time to handle the first', async () => {
  responseMs = 20_000;
  for (const confid of ['1', '2', '3']) {
    join(confid);
    await time.advance(1000);
  }
  expect(requested).toEqual(['1']);
  await time.advance(30_000);
  expect([requested, meetingManager.current.value?.uuid]).toEqual([['1', '3'], '3']);
});

test('leaves if the response says that the user has to wait for the host', async () => {
  responseMs = 0;
  rules = { creator: '9', settings: { is_allow_join_before_host: 0 } };
  const notify = vi.spyOn(webSocketManager, 'sendJoinMessage');
  join('1');
  await time.advance(1000);
  expect(meetingManager.current.value).toBeUndefined();
  expect(notify).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ touuid: '1', minfo: 'leave' }));
});

test('repeats the join of another meeting if the user has joined a room of the current one meanwhile', async () => {
  responseMs = 0;
  join('1');
  await time.advance(1000);
  responseMs = 10_000;
  join('2');
  await time.advance(5000);
  const meeting = meetingManager.current.value!;
  meeting.hostRequireJoinMeeting(meeting.joinReplyFor(JoinType.join));
  await time.advance(20_000);
  expect([requested, meetingManager.current.value?.uuid]).toEqual([['1', '2', '2'], '2']);
});

test('joins another meeting with one request although the clock was set back during the current one', async () => {
  responseMs = 0;
  join('1');
  await time.advance(1000);
  const { now } = time;
  time.now = () => now() - 3_600_000;
  join('2');
  await time.advance(5000);
  expect([requested, meetingManager.current.value?.uuid]).toEqual([['1', '2'], '2']);
});

test.each([
  ['leaves', 'that names the meeting', '1', undefined],
  ['leaves', 'that names no meeting', undefined, undefined],
  ['stays', 'that names another meeting', '2', '1'],
])('%s if a removal %s arrives before the join response', async (_, _message, uuid, expected) => {
  responseMs = 1000;
  join('1');
  await time.advance(500);
  webSocketManager.events.emit('messages', [{ event: 'require.kickout', uuid }]);
  await time.advance(1000);
  expect(meetingManager.current.value?.uuid).toBe(expected);
});

test('leaves if the host has moved and then removed the user before the join response', async () => {
  responseMs = 1000;
  join('1');
  await time.advance(500);
  const payload = { conf: { uuid: '1' }, mem: SELF, join_param: { join_type: JoinType.join } };
  webSocketManager.events.emit('messages', [
    { event: 'require.join_meeting', uuid: '1', payload },
    { event: 'require.kickout', uuid: '1' },
  ]);
  await time.advance(1000);
  expect(meetingManager.current.value).toBeUndefined();
});
