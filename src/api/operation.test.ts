import { beforeEach, expect, test, vi } from 'vitest';
import { useService } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { EventBus } from '../core/EventBus';
import { logTo } from '../core/log';
import { session } from '../core/session';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { httpGetAccInfo } from './account';
import { failureOf, failureText } from './failures';
import { httpConnectionJoinZC, httpGetAllMemberData, httpGetMeetingInfo } from './meeting';
import { httpGetRunningMeeting } from './reservations';
import { post, send } from './transport';
import { liveMemberHandAllDown, liveMemberHandDown } from './webinar';

const server = useService();
const RUNNING = '/cc/v1/conferences/participants/runing-conf';
const ALL_DOWN = '/mta/v1/handsdownall';

const expired = vi.fn();
const alert = vi.fn();
let confirm = () => {};
beforeEach(async () => {
  confirm();
  await server.signIn(1);
  expired.mockClear();
  alert.mockClear();
  session.onExpired(() => {
    alert();
    return new Promise((done) => {
      confirm = done;
    });
  });
});
EventBus.on('sessionExpired', expired);

const settled = (promise: Promise<unknown>, within = 800) =>
  Promise.race([promise, new Promise((done) => setTimeout(done, within, 'unheard'))]);

test.each([
  ['a text where a number belongs', 200, { result: 0, data: [{ conf_type: '1' }] }, '0000000'],
  ['a page instead of data', 200, '<html>', '0000000'],
  ['a broken server', 500, { result: 500 }, '0000001'],
  ['no list', 200, { result: 0, data: {} }, '0000000'],
  ['a code that is text', 200, { result: '0', data: [] }, '0'],
])('%s fails with a code and leaves one line in the log', async (_, status, body, result) => {
  const lines: string[] = [];
  logTo((_level, _module, line) => lines.push(line));
  await server.reply(RUNNING, status, body);
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: false, error: { result } });
  expect(expired).not.toHaveBeenCalled();
  expect(lines).toEqual([`GET ${RUNNING}: ${status === 200 ? result : status}`]);
});

test('a list without rows may be left out, but not the members of a meeting', async () => {
  await server.reply(RUNNING, 200, { result: 0, data: null });
  expect(await httpGetRunningMeeting()).toEqual({ ok: true, value: [] });
  await server.reply('/cc/v1/conferences/U/participants', 200, { result: 0, data: [{ mem_seq: 1 }] });
  expect(await httpGetAllMemberData('U')).toMatchObject({ ok: false, error: { result: '0000000' } });
});

test('a refusal carries the part of its message that is for people, and the first object of its data', async () => {
  await server.reply(RUNNING, 200, { result: 303001, msg: 'a|b|会议不存在', data: [{ id: 1 }, { id: 2 }] });
  const error = { result: '303001', msg: '会议不存在', data: { id: 1 } };
  expect(await httpGetRunningMeeting()).toEqual({ ok: false, error });
  await server.reply(RUNNING, 200, { result: 5, data: ['text'] });
  expect(await httpGetRunningMeeting()).toEqual({ ok: false, error: { result: '5', msg: '' } });
});

test.each([
  ['303404', '对方不在会议中', '操作失败，对方不在会议中,303404', '303404,对方不在会议中'],
  ['5', '', '操作失败，5', '操作失败'],
  ['', '', '操作失败', '操作失败'],
])('a refusal with the code "%s" and the words "%s" is told as %s', (result, msg, ofWhat, text) =>
  expect([failureOf('操作失败', { result, msg }), failureText({ result, msg })]).toEqual([ofWhat, text]),
);

test.each([
  ['a 401', 401, {}],
  ['a logout code', 200, { result: 711200 }],
  ['a logout code in a failure', 500, { code: 711100 }],
])('%s ends the session once for all requests, and nobody hears more', async (_, status, body) => {
  await server.reply(ALL_DOWN, 200, { result: 0 }, 300);
  const slow = liveMemberHandAllDown('1');
  await server.reply(RUNNING, status, body);
  await server.reply(RUNNING, status, body);
  const first = httpGetRunningMeeting();
  await expect.poll(() => alert).toHaveBeenCalledTimes(1);
  expect(await settled(Promise.race([first, slow]))).toBe('unheard');
  expect(await settled(httpGetRunningMeeting(), 100)).toBe('unheard');
  expect(alert).toHaveBeenCalledTimes(1);

  confirm();
  await server.signIn(2);
  await server.reply(RUNNING, status, body);
  const again = httpGetRunningMeeting();
  await expect.poll(() => alert).toHaveBeenCalledTimes(2);
  expect(await settled(again, 100)).toBe('unheard');
});

test('a call whose answer somebody waits for fails when the session has expired', async () => {
  await server.reply('/mta/v1/handsdown', 401, {});
  expect(await liveMemberHandDown({ confid: '1', memid: '2' })).toMatchObject({ ok: false });
  expect(alert).toHaveBeenCalledTimes(1);
  await server.reply('/mta/v1/handsdown', 200, { result: 711100 });
  expect(await liveMemberHandDown({ confid: '1', memid: '2' })).toEqual({
    ok: true,
    value: { result: 711100 },
  });
});

test('who is not signed in is told of a refusal, and of no expired session', async () => {
  session.signOut();
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: false, error: { result: '0000001' } });
  expect(alert).not.toHaveBeenCalled();
});

test.each([
  ['an answer', (never: Promise<never>) => never],
  [
    'the rest of it',
    async (never: Promise<never>) =>
      new Response(new ReadableStream({ start: (out) => void never.catch((why) => out.error(why)) })),
  ],
])('a request without %s fails after half a minute', async (_, answer) => {
  const time = new TestTime();
  vi.stubGlobal('fetch', (__: string, { signal }: { signal: AbortSignal }) =>
    answer(new Promise((___, fail) => signal.addEventListener('abort', fail))),
  );
  const asked = httpGetRunningMeeting();
  await time.advance(30_000);
  expect(await asked).toMatchObject({ ok: false, error: { result: '0000001' } });
  expect(time.waiting).toBe(0);
  clock.use();
  vi.unstubAllGlobals();
});

test('a slow line is waited for as long as it may still carry something', async () => {
  const time = new TestTime();
  const fetch = vi.fn((_: string, __: { signal: AbortSignal }) => answered);
  let answer = (_: Response) => {};
  const answered = new Promise<Response>((done) => {
    answer = done;
  });
  vi.stubGlobal('fetch', fetch);
  const sent = send(post('/photographs', 'a'.repeat(1_000_000)));
  await time.advance(229_000);
  const pieces = new TransformStream<Uint8Array, Uint8Array>();
  answer(new Response(pieces.readable));
  const out = pieces.writable.getWriter();
  for (const piece of ['{"result"', ':0', '}']) {
    await time.advance(29_000);
    await out.write(new TextEncoder().encode(piece));
  }
  expect(fetch.mock.lastCall![1].signal.aborted).toBe(false);
  await out.close();
  expect(await sent).toEqual({ status: 200, body: { result: 0 } });
  expect(time.waiting).toBe(0);
  clock.use();
  vi.unstubAllGlobals();
});

test('repeats a request with the new token if the old one was rejected', async () => {
  await server.reply(RUNNING, 401, {}, 100);
  const late = httpGetRunningMeeting();
  userDefault.sessionid.value = (await server.dev('user?as=1')).token;
  expect(await late).toMatchObject({ ok: true });
  expect(alert).not.toHaveBeenCalled();
});

test('renews an expired sign-in when the service rejects it', async () => {
  userDefault.userExpireat.value = '2020-01-01 00:00:00';
  await server.reply('/refresh/', 503, {});
  await server.reply(RUNNING, 200, { result: 711100 });
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: false, error: { result: '0000001' } });
  await server.reply(RUNNING, 200, { result: 711100 });
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: true });
  expect(alert).not.toHaveBeenCalled();
});

test('who is no member any more goes on as who has signed in', async () => {
  session.meetingToken = 'ended';
  const asked = [httpGetRunningMeeting(), httpGetRunningMeeting()];
  expect(await Promise.all(asked)).toMatchObject([{ ok: true }, { ok: true }]);
  expect(alert).not.toHaveBeenCalled();
  await server.reply(RUNNING, 401, {});
  void httpGetRunningMeeting();
  await expect.poll(() => alert).toHaveBeenCalledTimes(1);
});

test('who writes hears of it half a second later, of a failure at once', async () => {
  const time = new TestTime();
  /** Lets time go on in such steps until the answer is there. */
  const hear = async (asked: Promise<unknown>, step: number) => {
    const heard = vi.fn();
    void asked.then(heard);
    await expect.poll(() => time.advance(step).then(() => heard)).toHaveBeenCalled();
  };
  await server.reply(ALL_DOWN, 500, {});
  await hear(liveMemberHandAllDown('1'), 0);
  await hear(httpGetRunningMeeting(), 0);
  expect(time.elapsed()).toBe(0);
  await server.reply(ALL_DOWN, 200, { result: 0 });
  await hear(liveMemberHandAllDown('1'), 100);
  expect(time.elapsed()).toBeGreaterThanOrEqual(500);
  clock.use();
});

test("requests are stamped, with the member's token before the session's, and never leave unencrypted", async () => {
  const sent = vi.spyOn(globalThis, 'fetch');
  const lastHeaders = () => sent.mock.lastCall?.[1]?.headers as Record<string, string>;
  await httpGetAccInfo();
  expect(lastHeaders()).toEqual({
    authorization: `Bearer ${userDefault.sessionid.value}`,
    machineid: 'machine-1',
    sid: expect.stringMatching(/^15\d{14}[0-7]{6}$/),
    userid: '100001',
  });
  expect(sent.mock.lastCall?.[1]?.cache).toBe('no-store');
  session.meetingToken = 'member';
  await server.reply('users%3Fx%3D1', 200, { result: 0 });
  await httpGetMeetingInfo('../users?x=1');
  expect(lastHeaders().authorization).toBe('Bearer member');
  expect(sent.mock.lastCall?.[0]).toBe(`${AppConfig.api}/cc/v1/conferences/..%2Fusers%3Fx%3D1`);

  sent.mockClear();
  const told = vi.spyOn(console, 'error').mockReturnValue();
  expect(await httpGetMeetingInfo('..')).toMatchObject({ ok: false, error: { result: '002' } });
  const meeting = { conf_type: 1, memid: '1', uuid: '1' };
  expect(await httpConnectionJoinZC({ zone_url: 'http://zone.example', ...meeting })).toMatchObject({
    ok: false,
  });
  expect(sent).not.toHaveBeenCalled();
  expect(told).toHaveBeenCalledWith(expect.stringMatching(/^http:\/\/zone.example .*https:$/));
  sent.mockRestore();
});
