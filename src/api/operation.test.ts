import { getEventListeners } from 'node:events';
import { beforeEach, expect, test, vi } from 'vitest';
import { useService } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { EventBus } from '../core/EventBus';
import { logTo } from '../core/log';
import { currentNetType, isNetworkAvailable } from '../core/network';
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
  await server.dev('reset', {});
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

/** Resolves like `promise`, or to 'pending' after `ms`. */
const resultWithin = (promise: Promise<unknown>, ms = 800) =>
  Promise.race([promise, new Promise((done) => setTimeout(done, ms, 'pending'))]);

/** Makes the service reject the next renewals of the sign-in token. */
const rejectRenewal = (times = 1) =>
  server.dev('reply', { path: '/refresh/', status: 200, body: { result: 711100 }, times });

test.each([
  ['a string where a number belongs', 200, { result: 0, data: [{ conf_type: '1' }] }, '0000000'],
  ['HTML instead of JSON', 200, '<html>', '0000000'],
  ['status 500', 500, { result: 500 }, '0000001'],
  ['an object where a list belongs', 200, { result: 0, data: {} }, '0000000'],
  ['a result code of type string', 200, { result: '0', data: [] }, '0'],
])('a response with %s results in an error code and one log line', async (_, status, body, result) => {
  const lines: string[] = [];
  logTo((_level, _module, line) => lines.push(line));
  await server.reply(RUNNING, status, body);
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: false, error: { result } });
  expect(expired).not.toHaveBeenCalled();
  expect(lines).toEqual([`GET ${RUNNING}: ${status === 200 ? result : status}`]);
});

test('reads a missing list as an empty one, but reports an error if the members of a meeting are missing', async () => {
  await server.reply(RUNNING, 200, { result: 0, data: null });
  expect(await httpGetRunningMeeting()).toEqual({ ok: true, value: [] });
  await server.reply('/cc/v1/conferences/U/participants', 200, { result: 0, data: [{ mem_seq: 1 }] });
  expect(await httpGetAllMemberData('U')).toMatchObject({ ok: false, error: { result: '0000000' } });
});

test('an error has the last part of the message and the first object of the data', async () => {
  await server.reply(RUNNING, 200, { result: 303001, msg: 'a|b|会议不存在', data: [{ id: 1 }, { id: 2 }] });
  const error = { result: '303001', msg: '会议不存在', data: { id: 1 } };
  expect(await httpGetRunningMeeting()).toEqual({ ok: false, error });
  await server.reply(RUNNING, 200, { result: 5, data: ['text'] });
  expect(await httpGetRunningMeeting()).toEqual({ ok: false, error: { result: '5', msg: '' } });
});

test('a response corrects a device that reports no network, unless the request was sent before', async () => {
  await server.reply(RUNNING, 200, { result: 0 }, 100);
  const early = httpGetRunningMeeting();
  currentNetType.value = 'NONE';
  await early;
  expect(isNetworkAvailable.value).toBe(false);
  await httpGetRunningMeeting();
  expect(isNetworkAvailable.value).toBe(true);
});

test.each([
  ['303404', '对方不在会议中', '操作失败，对方不在会议中,303404', '303404,对方不在会议中'],
  ['5', '', '操作失败，5', '操作失败'],
  ['', '', '操作失败', '操作失败'],
])('an error with the code "%s" and the message "%s" is shown as %s', (result, msg, ofWhat, text) =>
  expect([failureOf('操作失败', { result, msg }), failureText({ result, msg })]).toEqual([ofWhat, text]),
);

test.each([
  ['status 401', 401, {}],
  ['a logout code', 200, { result: 711200 }],
  ['a logout code with status 500', 500, { code: 711100 }],
])('%s ends the session once for all requests, and none of them returns', async (_, status, body) => {
  await rejectRenewal(3);
  await server.reply(ALL_DOWN, 200, { result: 0 }, 300);
  const slow = liveMemberHandAllDown('1');
  await server.reply(RUNNING, status, body);
  await server.reply(RUNNING, status, body);
  const first = httpGetRunningMeeting();
  await expect.poll(() => alert).toHaveBeenCalledTimes(1);
  expect(await resultWithin(Promise.race([first, slow]))).toBe('pending');
  expect(await resultWithin(httpGetRunningMeeting(), 100)).toBe('pending');
  expect(alert).toHaveBeenCalledTimes(1);

  confirm();
  await server.signIn(2);
  await server.reply(RUNNING, status, body);
  const again = httpGetRunningMeeting();
  await expect.poll(() => alert).toHaveBeenCalledTimes(2);
  expect(await resultWithin(again, 100)).toBe('pending');
});

test('a raw operation returns an error when the session has expired', async () => {
  await rejectRenewal();
  await server.reply('/mta/v1/handsdown', 401, {});
  expect(await liveMemberHandDown({ confid: '1', memid: '2' })).toMatchObject({ ok: false });
  expect(alert).toHaveBeenCalledTimes(1);
  await server.reply('/mta/v1/handsdown', 200, { result: 711100 });
  expect(await liveMemberHandDown({ confid: '1', memid: '2' })).toEqual({
    ok: true,
    value: { result: 711100 },
  });
});

test('a rejected request without a token is an error, but not an expired session', async () => {
  session.signOut();
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: false, error: { result: '0000001' } });
  expect(alert).not.toHaveBeenCalled();
});

test.each([
  ['a response', (never: Promise<never>) => never],
  [
    'the rest of the body',
    async (never: Promise<never>) =>
      new Response(new ReadableStream({ start: (out) => void never.catch((why) => out.error(why)) })),
  ],
])('a request without %s fails after 30 s', async (_, respond) => {
  const time = new TestTime();
  vi.stubGlobal('fetch', (__: string, { signal }: { signal: AbortSignal }) =>
    respond(new Promise((___, fail) => signal.addEventListener('abort', fail))),
  );
  const result = httpGetRunningMeeting();
  await time.advance(30_000);
  expect(await result).toMatchObject({ ok: false, error: { result: '0000001' } });
  expect(time.waiting).toBe(0);
  clock.use();
  vi.unstubAllGlobals();
});

test('a slow upload or download may take longer than 30 s', async () => {
  const time = new TestTime();
  const fetch = vi.fn((_: string, __: { signal: AbortSignal }) => response);
  let respond = (_: Response) => {};
  const response = new Promise<Response>((resolve) => {
    respond = resolve;
  });
  vi.stubGlobal('fetch', fetch);
  const sent = send(post('/photographs', 'a'.repeat(1_000_000)));
  await time.advance(229_000);
  const chunks = new TransformStream<Uint8Array, Uint8Array>();
  respond(new Response(chunks.readable));
  const body = chunks.writable.getWriter();
  for (const chunk of ['{"result"', ':0', '}']) {
    await time.advance(29_000);
    await body.write(new TextEncoder().encode(chunk));
  }
  expect(fetch.mock.lastCall![1].signal.aborted).toBe(false);
  await body.close();
  expect(await sent).toEqual({ status: 200, body: { result: 0 } });
  expect(time.waiting).toBe(0);
  clock.use();
  vi.unstubAllGlobals();
});

test('repeats a rejected request if the token was renewed in the meantime', async () => {
  await server.reply(RUNNING, 401, {}, 100);
  const late = httpGetRunningMeeting();
  userDefault.sessionid.value = (await server.dev('user?as=1')).token;
  expect(await late).toMatchObject({ ok: true });
  expect(alert).not.toHaveBeenCalled();
});

test('renews a rejected sign-in token and repeats the request, whatever the device clock says', async () => {
  userDefault.userExpireat.value = '2099-01-01 00:00:00';
  await server.reply(RUNNING, 200, { result: 711100 });
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: true });
  expect(userDefault.userExpireat.value).not.toBe('2099-01-01 00:00:00');
});

test('keeps the user signed in if the renewal fails for a moment', async () => {
  await server.reply('/refresh/', 503, {});
  await server.reply(RUNNING, 200, { result: 711100 });
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: false, error: { result: '0000001' } });
  expect(await httpGetRunningMeeting()).toMatchObject({ ok: true });
  expect(alert).not.toHaveBeenCalled();
});

test('repeats requests with the sign-in token if the service rejects the meeting token', async () => {
  session.meetingToken = 'ended';
  const results = [httpGetRunningMeeting(), httpGetRunningMeeting()];
  expect(await Promise.all(results)).toMatchObject([{ ok: true }, { ok: true }]);
  expect(alert).not.toHaveBeenCalled();
  await rejectRenewal();
  await server.reply(RUNNING, 401, {});
  void httpGetRunningMeeting();
  await expect.poll(() => alert).toHaveBeenCalledTimes(1);
});

test('delays the result of a successful write by 500 ms, but not an error', async () => {
  const time = new TestTime(Date.now()); // the sign-in must not have expired
  /** Advances the time in steps of `step` milliseconds until the operation returns. */
  const finish = async (operation: Promise<unknown>, step: number) => {
    const returned = vi.fn();
    void operation.then(returned);
    await expect.poll(() => time.advance(step).then(() => returned)).toHaveBeenCalled();
  };
  await server.reply(ALL_DOWN, 500, {});
  await finish(liveMemberHandAllDown('1'), 0);
  await finish(httpGetRunningMeeting(), 0);
  expect(time.elapsed()).toBe(0);
  await server.reply(ALL_DOWN, 200, { result: 0 });
  await finish(liveMemberHandAllDown('1'), 100);
  expect(time.elapsed()).toBeGreaterThanOrEqual(500);
  clock.use();
});

test('a finished request leaves no listener on the signal of the sign-in, which may last for weeks', async () => {
  const listeners = () => getEventListeners(session.signal, 'abort');
  const before = listeners();
  await httpGetRunningMeeting();
  expect(listeners()).toEqual(before);
});

test('sends the token and device headers, and nothing to an unencrypted server', async () => {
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
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  expect(await httpGetMeetingInfo('..')).toMatchObject({ ok: false, error: { result: '002' } });
  const meeting = { conf_type: 1, memid: '1', uuid: '1' };
  expect(await httpConnectionJoinZC({ zone_url: 'http://zone.example', ...meeting })).toMatchObject({
    ok: false,
  });
  expect(sent).not.toHaveBeenCalled();
  expect(logged).toHaveBeenCalledWith(expect.stringMatching(/http:\/\/zone.example .*https:$/));
  sent.mockRestore();
});
