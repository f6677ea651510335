import { beforeEach, expect, test, vi } from 'vitest';
import { useService } from '../../../tests/support/client';
import { getAllGroupInfoInMeeting, getMeetingInfo } from '../../api/hostMeeting';
import { createSignIn } from '../../api/rollCall';
import { getMeetingHistory } from '../../core/localLists';
import { navigation } from '../../core/navigation';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { application } from '../../host/channels';
import { joinMeetingALLProcess } from '../joining/hostAppMeeting';
import { hostMethods } from './hostMethods';

const server = useService();
const WITH_GROUPS = '20000001';
const WEBINAR = '20000002';
const ENTRY = '/mtc/v1/memberincomings';

const callHostApp = vi.spyOn(application, 'call').mockResolvedValue(undefined);
const call = (method: keyof typeof hostMethods, args?: unknown) => hostMethods[method](args as never);

beforeEach(async () => {
  await server.signIn(1);
  callHostApp.mockClear();
});

async function join(confid: string, chosen?: number, abortSignal = session.signal) {
  const found = await getMeetingInfo(confid);
  const meeting = (found.ok && found.value[0]) || {};
  const choose = vi.fn(async (groups: object[]) => (chosen === undefined ? undefined : groups[chosen]));
  const outcome = await joinMeetingALLProcess(
    { meeting, muted: true, cameraOff: false },
    choose,
    abortSignal,
  );
  return {
    outcome,
    choose,
    handedOver: callHostApp.mock.lastCall && JSON.parse(callHostApp.mock.lastCall[1] as string),
  };
}

test('hands a meeting over to the host app, and adds the user to the chosen group after they have joined', async () => {
  const { choose, handedOver } = await join(WITH_GROUPS, 1);
  expect(choose).toHaveBeenCalledOnce();
  expect(callHostApp.mock.lastCall![0]).toBe('joinmeeting');
  expect(handedOver).toMatchObject({
    confid: WITH_GROUPS,
    theme: '新员工培训',
    username: '张三',
    isoffaudio: '1',
    isoffvideo: '0',
    iscreater: '1',
    zoomkey: 'local-engine',
    zaktoken: null,
  });
  expect(getMeetingHistory()[0]).toMatchObject({ meetingid: '2000-0001', theme: '新员工培训' });

  call('EnterMeetingConfirm', { confStarted: { confid: WITH_GROUPS, zoomuid: 'z' } });
  const members = async () => {
    const groups = await getAllGroupInfoInMeeting(WITH_GROUPS);
    return groups.ok && groups.value?.groupinfo?.map(({ uid }) => uid);
  };
  await expect.poll(members).toEqual([[], ['z']]);
  call('LeaveGroup', { confid: WITH_GROUPS, zoomuid: 'z' });
  await expect.poll(members).toEqual([[], []]);
});

test.each([
  ['fails if the response has no engine key', WITH_GROUPS, { memtype: '1' }, '1000'],
  ['joins a webinar without an engine key', WEBINAR, { memtype: '2', memlist: [] }, ''],
  ["fails if a webinar's response has no list of members", WEBINAR, { memtype: '2' }, '0000000'],
])('%s', async (_, confid, entry, result) => {
  await server.reply(ENTRY, 200, { result: 0, ...entry });
  const { outcome, handedOver } = await join(confid);
  expect(outcome?.ok ? '' : outcome?.error.result).toBe(result);
  if (outcome?.ok) expect(handedOver).toMatchObject({ memid: '', liveseqid: '90000002' });
  else expect(callHostApp).not.toHaveBeenCalled();
});

test("doesn't hand the meeting over if the user cancels during the request", async () => {
  const abortController = new AbortController();
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation((address, request) => {
    if (String(address).endsWith(ENTRY)) abortController.abort();
    return fetch(address, request);
  });
  expect((await join(WEBINAR, undefined, abortController.signal)).outcome).toBeUndefined();
  expect(abortController.signal.aborted).toBe(true);
  expect(callHostApp).not.toHaveBeenCalled();
});

test("returns the service's response to the host app unchanged, or rejects the call", async () => {
  const viewer = { meetingid: WEBINAR, memid: 'm' };
  expect(await call('EnterLiveMeetingConfirm', { meetingid: WEBINAR })).toEqual({ result: '1' });
  expect(userDefault.isInMeetingHttp.value).toBe(true);
  expect(await call('EnterLiveMeetingConfirm', viewer)).toMatchObject({ result: 0 });
  expect(await call('LiveMeetingRaiseHand', viewer)).toMatchObject({ result: 0 });
  expect(await call('LeaveLiveMeetingConfirm', viewer)).toMatchObject({ result: 0 });
  expect(await call('LiveMeetingHandDown', viewer)).toMatchObject({ result: 303404 });
  expect(userDefault.isInMeetingHttp.value).toBe(false);
  expect(await call('LiveMeetingHealthCheck', 'no map')).toBeUndefined();
  expect(() => call('LiveMeetingHealthCheck', { memid: 'm' })).toThrow();
  await server.reply('/mta/v1/livememberhealthcheck', 500, {});
  await expect(call('LiveMeetingHealthCheck', viewer)).rejects.toThrow();
});

test('sends the host app a roll call, and the result of ending it', async () => {
  const created = await createSignIn({ userid: '100001', ctype: 0, timing: 0, names: ['姓名'] });
  const id = created.ok ? created.value : '';
  call('QuerySignIn', id);
  const shown = ['updateSignin', expect.objectContaining({ id, issign: '0' })];
  await expect.poll(() => callHostApp.mock.lastCall).toEqual(shown);
  expect(callHostApp.mock.lastCall![1]).not.toHaveProperty('extends');
  call('SigInStopHttpAction', { confid: '1', signinid: id });
  await expect.poll(() => callHostApp.mock.lastCall?.[0]).toBe('signInStopSuccessful');
  call('SigInStopHttpAction', {});
  await expect.poll(() => callHostApp.mock.lastCall).toEqual(['signInStopFailure', '签到不存在']);
});

test('ignores a pushed invitation and an expired push token if no user is signed in', () => {
  call('savePushToken', 'push');
  call('pushTokenExpired');
  expect([userDefault.pushToken.value, session.isPushTokenExpired.value]).toEqual(['push', true]);
  session.signOut();
  userDefault.notificationData.value = 'old';
  const opened = vi.spyOn(navigation, 'push');
  call('invitePush', { confid: '1' });
  expect(opened).not.toHaveBeenCalled();
  call('pushTokenExpired');
  expect([userDefault.notificationData.value, session.isPushTokenExpired.value]).toEqual(['', false]);
});
