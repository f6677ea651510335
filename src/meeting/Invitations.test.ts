import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { aMeeting } from './testing';

let time: TestTime;
let reply: object;
let beforeReply: () => void;

beforeEach(() => {
  time = new TestTime();
  AppConfig.api = 'http://localhost';
  beforeReply = () => {};
  vi.stubGlobal('fetch', async () => {
    beforeReply();
    return new Response(JSON.stringify(reply));
  });
});
afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

/** Answers to writes are held back for a while. */
async function answered<T>(asked: Promise<T>): Promise<T> {
  await vi.waitFor(() => expect(time.waiting).toBeGreaterThan(0));
  await time.advance(500);
  return asked;
}

test('who is called by phone is in the list until they join', async () => {
  const { invitations, inbox } = aMeeting();
  const list = () =>
    invitations.invitedPhoneMembers.value.map(({ username, usertel, inviteState, inviteMsg }) =>
      [username, usertel, inviteState, inviteMsg].join(),
    );
  reply = { result: 303001, msg: 'x|无法呼叫' };
  await answered(invitations.invite5GVolte([{ username: '王五', usertel: '1' }]));
  expect(list()).toEqual(['王五,1,failed,无法呼叫']);

  reply = { result: 0 };
  await answered(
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

test('a call of which nothing more is heard can be made again after a minute', async () => {
  const { invitations } = aMeeting();
  const states = () => invitations.invitedPhoneMembers.value.map(({ inviteState }) => inviteState);
  const call = (usertel: string) => answered(invitations.invite5GVolte([{ username: '', usertel }]));
  reply = { result: 0 };
  await call('1');
  await time.advance(30_000);
  await call('2');
  invitations.failed('2', '忙');
  await call('2');
  reply = { result: 0, data: [{ invite_id: 'I' }] };
  await answered(invitations.inviteOutGoing(4, 'sip:room'));
  await time.advance(30_000);
  expect([states(), invitations.roomCall.value?.inviteId]).toEqual([['failed', 'calling'], 'I']);
  await time.advance(30_000);
  expect([states(), invitations.roomCall.value]).toEqual([['failed', 'failed'], undefined]);
});

test('who came while nothing could be heard is not being called', async () => {
  const { invitations, members } = aMeeting();
  members.add([{ memid: 'old', mem_device_type: 4 }]);
  reply = { result: 0, data: [{ invite_id: 'I' }] };
  await answered(invitations.invite5GVolte([{ username: '王五', usertel: '1' }]));
  await answered(invitations.inviteOutGoing(4, 'sip:room'));
  invitations.removeArrived([{ memid: 'old', mem_device_type: 4 }]);
  expect(invitations.roomCall.value).toBeDefined();
  invitations.removeArrived([
    { memid: 'W', usertel: '1' },
    { memid: 'new', mem_device_type: 4 },
  ]);
  expect([invitations.invitedPhoneMembers.value, invitations.roomCall.value]).toEqual([[], undefined]);
});

test.each([
  ['accepted, then unanswered', undefined, { ok: true }, true],
  ['failed before the reply', 'user.invite_mtc_fail', { ok: false, error: { result: '002' } }, false],
  ['reached before the reply', 'user.invite_mtc_success', { ok: true }, false],
])('a call to a room system: %s', async (_, event, outcome, isCalling) => {
  const { invitations, inbox } = aMeeting();
  reply = { result: 0, data: [{ invite_id: 'I' }] };
  if (event) {
    beforeReply = () => inbox.receive([{ event, payload: { invite_id: 'I', invite_memid: 'self' } }]);
  }
  expect(await answered(invitations.inviteOutGoing(4, 'sip:room'))).toMatchObject(outcome);
  expect(invitations.roomCall.value !== undefined).toBe(isCalling);
});

test('a call that failed late never ends the next one, and one without an id is the one under way', async () => {
  const { invitations, inbox } = aMeeting();
  const fails = (invite_id?: string) =>
    inbox.receive([{ event: 'user.invite_mtc_fail', payload: { invite_id, invite_memid: 'self' } }]);
  reply = { result: 0, data: [{ invite_id: 'first' }] };
  await answered(invitations.inviteOutGoing(4, 'sip:a'));
  reply = { result: 0, data: [{ invite_id: 'second' }] };
  beforeReply = () => fails('first');
  await answered(invitations.inviteOutGoing(5, 'sip:b'));
  expect(invitations.roomCall.value).toMatchObject({ inviteId: 'second', system: 5, target: 'sip:b' });
  fails();
  expect(invitations.roomCall.value).toBeUndefined();
});

test('a call of whose end nobody has heard can be called off', async () => {
  const { invitations } = aMeeting();
  reply = { result: 0, data: [{ invite_id: 'I' }] };
  await answered(invitations.inviteOutGoing(4, 'sip:room'));
  reply = { result: 303404, msg: '没有这个呼叫' };
  expect(await answered(invitations.cancelSipInvite())).toMatchObject({ ok: false });
  expect(invitations.roomCall.value).toBeUndefined();
});

test('a call belongs to the room for which it was made, and its end is heard in any other', async () => {
  const main = aMeeting();
  const old = { memid: 'old', mem_device_type: 4 };
  main.members.add([old]);
  reply = { result: 0, data: [{ invite_id: 'I' }] };
  await answered(main.invitations.invite5GVolte([{ username: '王五', usertel: '1' }]));
  await answered(main.invitations.inviteOutGoing(4, 'sip:room'));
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
