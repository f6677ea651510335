import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { aMeeting } from './testing';

let time: TestTime;
let response: object;
let beforeResponse: () => void;

beforeEach(() => {
  time = new TestTime();
  AppConfig.api = 'http://localhost';
  beforeResponse = () => {};
  vi.stubGlobal('fetch', async () => {
    beforeResponse();
    return new Response(JSON.stringify(response));
  });
});
afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

/** Waits for the result of a request that changes something, which has a minimum duration. */
async function resultOf<T>(request: Promise<T>): Promise<T> {
  await vi.waitFor(() => expect(time.waiting).toBeGreaterThan(0));
  await time.advance(500);
  return request;
}

test('lists people who are called by phone until they join', async () => {
  const { invitations, inbox } = aMeeting();
  const list = () =>
    invitations.invitedPhoneMembers.value.map(({ username, usertel, inviteState, inviteMsg }) =>
      [username, usertel, inviteState, inviteMsg].join(),
    );
  response = { result: 303001, msg: 'x|无法呼叫' };
  await resultOf(invitations.invite5GVolte([{ username: '王五', usertel: '1' }]));
  expect(list()).toEqual(['王五,1,failed,无法呼叫']);

  response = { result: 0 };
  await resultOf(
    invitations.invite5GVolte([
      { username: '1', usertel: '1' },
      { username: '2', usertel: '2' },
    ]),
  );
  expect(list()).toEqual(['王五,1,calling,', '2,2,calling,']);
  inbox.receive([{ event: 'tel_invite.fail', payload: { called: '2', fail_reason: '忙' } }]);
  expect(list()).toEqual(['王五,1,calling,', '2,2,failed,忙']);
  inbox.receive([
    { event: 'user.joined', uuid: 'U', mem_seq: 1, payload: { memlist: [{ memid: 'W', usertel: '1' }] } },
  ]);
  expect(list()).toEqual(['2,2,failed,忙']);
});

test('marks a call without a result as failed after a minute', async () => {
  const { invitations } = aMeeting();
  const states = () => invitations.invitedPhoneMembers.value.map(({ inviteState }) => inviteState);
  const call = (usertel: string) => resultOf(invitations.invite5GVolte([{ username: '', usertel }]));
  response = { result: 0 };
  await call('1');
  await time.advance(30_000);
  await call('2');
  invitations.failed('2', '忙');
  await call('2');
  response = { result: 0, data: [{ invite_id: 'I' }] };
  await resultOf(invitations.inviteOutGoing(4, 'sip:room'));
  await time.advance(30_000);
  expect([states(), invitations.roomCall.value?.inviteId]).toEqual([['failed', 'calling'], 'I']);
  await time.advance(30_000);
  expect([states(), invitations.roomCall.value]).toEqual([['failed', 'failed'], undefined]);
});

test('ends the call of a person who has joined during an outage', async () => {
  const { invitations, members } = aMeeting();
  members.add([{ memid: 'old', mem_device_type: 4 }]);
  response = { result: 0, data: [{ invite_id: 'I' }] };
  await resultOf(invitations.invite5GVolte([{ username: '王五', usertel: '1' }]));
  await resultOf(invitations.inviteOutGoing(4, 'sip:room'));
  invitations.removeArrived([{ memid: 'old', mem_device_type: 4 }]);
  expect(invitations.roomCall.value).toBeDefined();
  invitations.removeArrived([
    { memid: 'W', usertel: '1' },
    { memid: 'new', mem_device_type: 4 },
  ]);
  expect([invitations.invitedPhoneMembers.value, invitations.roomCall.value]).toEqual([[], undefined]);
});

test.each([
  ['goes on while there is no result', undefined, { ok: true }, true],
  [
    'fails if that push message arrives before the response',
    'user.invite_mtc_fail',
    { ok: false, error: { result: '002' } },
    false,
  ],
  ['ends if it was answered before the response', 'user.invite_mtc_success', { ok: true }, false],
])('a call to a room system %s', async (_, event, outcome, isCalling) => {
  const { invitations, inbox } = aMeeting();
  response = { result: 0, data: [{ invite_id: 'I' }] };
  if (event) {
    beforeResponse = () => inbox.receive([{ event, payload: { invite_id: 'I', invite_memid: 'self' } }]);
  }
  expect(await resultOf(invitations.inviteOutGoing(4, 'sip:room'))).toMatchObject(outcome);
  expect(invitations.roomCall.value !== undefined).toBe(isCalling);
});

test("a late failure doesn't end the next call, and one without an id ends the current call", async () => {
  const { invitations, inbox } = aMeeting();
  const receiveFailure = (invite_id?: string) =>
    inbox.receive([{ event: 'user.invite_mtc_fail', payload: { invite_id, invite_memid: 'self' } }]);
  response = { result: 0, data: [{ invite_id: 'first' }] };
  await resultOf(invitations.inviteOutGoing(4, 'sip:a'));
  response = { result: 0, data: [{ invite_id: 'second' }] };
  beforeResponse = () => receiveFailure('first');
  await resultOf(invitations.inviteOutGoing(5, 'sip:b'));
  expect(invitations.roomCall.value).toMatchObject({ inviteId: 'second', system: 5, target: 'sip:b' });
  receiveFailure();
  expect(invitations.roomCall.value).toBeUndefined();
});

test('ends a cancelled call that the service no longer knows', async () => {
  const { invitations } = aMeeting();
  response = { result: 0, data: [{ invite_id: 'I' }] };
  await resultOf(invitations.inviteOutGoing(4, 'sip:room'));
  response = { result: 303404, msg: '没有这个呼叫' };
  expect(await resultOf(invitations.cancelSipInvite())).toMatchObject({ ok: false });
  expect(invitations.roomCall.value).toBeUndefined();
});

test('lists a call in the room where it was made, and applies its end in any room', async () => {
  const main = aMeeting();
  const old = { memid: 'old', mem_device_type: 4 };
  main.members.add([old]);
  response = { result: 0, data: [{ invite_id: 'I' }] };
  await resultOf(main.invitations.invite5GVolte([{ username: '王五', usertel: '1' }]));
  await resultOf(main.invitations.inviteOutGoing(4, 'sip:room'));
  main.close();
  const group = aMeeting({ conf: { uuid: 'G' } }, undefined, main.meetingSession);
  const { invitedPhoneMembers, roomCall } = group.invitations;
  expect([invitedPhoneMembers.value, roomCall.value]).toEqual([[], undefined]);
  const { invitations } = aMeeting({}, undefined, main.meetingSession);
  invitations.removeArrived([old]);
  expect(invitations.roomCall.value).toMatchObject({ target: 'sip:room' });
  group.inbox.receive([
    { event: 'tel_invite.fail', uuid: 'U', payload: { called: '1', fail_reason: '忙' } },
    { event: 'user.invite_mtc_fail', uuid: 'U', payload: { invite_id: 'I', invite_memid: 'self' } },
  ]);
  expect(invitations.invitedPhoneMembers.value).toMatchObject([{ username: '王五', inviteMsg: '忙' }]);
  expect(invitations.roomCall.value).toBeUndefined();
});
