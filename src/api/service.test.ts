import { afterAll, beforeAll, expect, test } from 'vitest';
import { useService } from '../../tests/support/client';
import { clock } from '../core/clock';
import { toWire } from '../core/dates';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import * as account from './account';
import * as configuration from './configuration';
import * as groups from './groups';
import * as history from './history';
import * as host from './hostMeeting';
import * as meeting from './meeting';
import { type Outcome, WRITE_RESULT_DELAY_MS } from './operation';
import * as participants from './participants';
import { httpUploadUserQos } from './qos';
import * as recordings from './recordings';
import { CloudRecord, type CreateMeetSucModel, GroupAction } from './records/meeting';
import { Transfer } from './records/member';
import { updateSession } from './renewal';
import * as reservations from './reservations';
import * as signIn from './rollCall';
import { getAllTemplate } from './templates';
import * as webinar from './webinar';

const server = useService();

/** Returns the results of write operations at once, instead of after 500 ms. */
beforeAll(() => {
  clock.use({
    now: () => Date.now(),
    elapsed: () => performance.now(),
    setTimer: (run, ms) => setTimeout(run, ms === WRITE_RESULT_DELAY_MS ? 0 : ms),
    clearTimer: (timer) => clearTimeout(timer as NodeJS.Timeout),
  });
});
afterAll(() => clock.use());

/** Returns the value of an operation, or its error code. */
const outcome = async <T>(operation: Promise<Outcome<T>>): Promise<T | string> => {
  const result = await operation;
  return result.ok ? result.value : result.error.result;
};
/** Returns the value of an operation that must succeed. */
async function value<T>(operation: Promise<Outcome<T>>): Promise<T> {
  const result = await operation;
  if (!result.ok) throw new Error(`${result.error.result}: ${result.error.msg}`);
  return result.value;
}

interface Member extends meeting.MeetingActor {
  uuid: string;
  operator: string;
  confid: string;
  token: string;
  userid?: string;
}

const JOIN = (confid: string) => meeting.httpJoinMeeting({ confid, password: '', username: '' });

/** Signs in sample user `as` and joins a meeting. The following requests are sent as this member. */
async function enter(as: number, join: () => Promise<Outcome<CreateMeetSucModel>>): Promise<Member> {
  await server.signIn(as);
  const joined = await value(join());
  session.meetingToken = joined.token!;
  return {
    uuid: joined.conf!.uuid!,
    operator: joined.mem!.memid!,
    confid: joined.conf!.confid!,
    token: joined.token!,
    userid: userDefault.userid.value,
  };
}

const actAs = ({ token, userid }: Member) => {
  session.meetingToken = token;
  userDefault.userid.value = userid;
};

test('signs in with a password and a code, renews the token and signs out', async () => {
  const [name, password] = ['13800000004', 'meeting_1'];
  expect(await outcome(account.passwordLogin({ name, password: 'wrong' }))).toBe('702501');
  expect(await value(account.passwordLogin({ name, password }))).toMatchObject({ username: '赵敏' });
  expect(userDefault.loginState.value).toBe(false);

  expect(await outcome(account.getVerificationCode({ tel: name, byMessage: true, validate: '' }))).toBe(
    '702504',
  );
  await value(account.getVerificationCode({ tel: name, byMessage: true, validate: 'passed' }));
  const { code } = await server.dev(`sms?utel=${name}`);
  expect(await outcome(account.verificationCodeLogin({ tel: name, code: 'x' }))).toBe('702502');
  await value(account.verificationCodeLogin({ tel: name, code }));
  expect(userDefault.userName.value).toBe('赵敏');

  expect(await value(account.checkVerificationCode({ tel: name, code }))).toBe(true);
  expect(await value(account.setupPassword({ password: 'new', code }))).toBe('设置密码成功');
  expect(await value(account.updateUserInfo({ company: '云端' }))).toMatchObject({
    username: '赵敏',
    company: '云端',
  });
  expect(userDefault.userCompany.value).toBe('云端');
  expect(await value(account.httpGetAccInfo())).toMatchObject({ ability_v: expect.any(Number) });

  userDefault.userExpireat.value = '2099-01-01 00:00:00';
  await value(updateSession());
  expect(userDefault.userExpireat.value).toBe('2099-01-01 00:00:00');
  userDefault.userExpireat.value = '2020-01-01 00:00:00';
  await value(updateSession());
  expect(userDefault.userExpireat.value > toWire(new Date())).toBe(true);

  const old = userDefault.sessionid.value;
  account.loginOut();
  expect([userDefault.loginState.value, userDefault.userTel.value]).toEqual([false, name]);
  await expect
    .poll(async () => {
      userDefault.sessionid.value = old;
      return outcome(meeting.httpGetMeetingInfo('10000001'));
    })
    .toBe('401');
});

test('registers an account, changes its phone number and closes it', async () => {
  const code = async (tel: string) => {
    await value(account.getVerificationCode({ tel, byMessage: false, validate: 'passed' }));
    return (await server.dev(`sms?utel=${tel}`)).code;
  };
  session.signOut();
  const tel = '13900000001';
  expect(await outcome(account.registeredAction({ tel, code: '0' }))).toBe('702502');
  await value(account.registeredAction({ tel, code: await code(tel) }));

  const next = '13900000002';
  await value(account.checkVerificationCode({ tel, code: await code(tel) }));
  expect(await outcome(account.updateAccount({ tel: next, code: 'x' }))).toBe('702502');
  await value(account.updateAccount({ tel: next, code: await code(next) }));
  userDefault.userTel.value = next;

  expect(await outcome(account.cancellationAccount('x'))).toBe('000001');
  await value(account.cancellationAccount(await code(next)));
  expect(await outcome(meeting.httpGetMeetingInfo('10000001'))).toBe('401');
});

test('joins a meeting and loads its signalling URL, its members and its push messages', async () => {
  await server.signIn(2);
  const username = '李四';
  expect(await outcome(meeting.httpJoinMeeting({ confid: '1', password: '', username }))).toBe('303001');
  expect(await outcome(meeting.httpJoinMeeting({ confid: '10000002', password: '', username }))).toBe(
    '303009',
  );
  expect(await outcome(meeting.httpJoinMeeting({ confid: '10000002', password: '1', username }))).toBe(
    '303010',
  );
  const { conf, mem, join_param, token } = await value(
    meeting.httpJoinMeeting({ confid: '10000001', password: '', username }),
  );
  session.meetingToken = token!;
  const place = {
    zone_url: join_param!.zone_url,
    conf_type: conf!.conf_type,
    memid: mem!.memid,
    uuid: conf!.uuid,
  };
  expect(await value(meeting.httpConnectionJoinZC(place))).toMatch(/^ws/);
  const whole = { ...place, accid: conf!.accid, capacity: conf!.capacity };
  expect(await value(meeting.httpConnectionCreateZC(whole))).toMatch(/^ws/);
  expect(await outcome(meeting.httpConnectionJoinZC({ ...place, conf_type: undefined }))).toBe('002');

  expect(await value(meeting.httpGetMeetingInfo(conf!.uuid))).toMatchObject({
    confid: '10000001',
    status: 1,
  });
  expect(await outcome(meeting.httpGetMeetingInfo('nothing'))).toBe('303001');
  const { mem_seq, memlist } = await value(meeting.httpGetAllMemberData(conf!.uuid));
  expect(memlist).toEqual([expect.objectContaining({ memid: mem!.memid, username })]);
  const missed = { isMember: true, seq: mem_seq! - 1, uuid: conf!.uuid! };
  expect(await value(meeting.httpGetMeetingLoseMessage(missed))).toEqual([
    expect.objectContaining({ event: 'user.joined', mem_seq }),
  ]);
  expect(await value(reservations.httpGetRunningMeeting())).toContainEqual(
    expect.objectContaining({ confid: '10000001' }),
  );
  await value(meeting.httpUpdateMediaDevice({ memid: mem!.memid }));
  await value(httpUploadUserQos({ memid: mem!.memid, user_qos: [{}] }));
});

type HostOperation = (own: Member, other: string) => Promise<Outcome<unknown>>;

/** Operations that only a host may use, in an order in which each one succeeds. */
const HOST_OPERATIONS: { [name: string]: HostOperation } = {
  mute: (own, memid) => participants.httpSetupMemberAudioStatus({ ...own, memid, mute: true }),
  'mute all': (own) => participants.httpSetupAllMute({ ...own, mute: true, is_allow_unmute_self: 1 }),
  'camera off': (own, memid) => participants.httpSetupMemberVideoStatus({ ...own, memid, off: true }),
  'make co-host': (own, memid) => participants.httpSetupCoHost({ ...own, memid, isCoHost: true }),
  'remove co-host': (own, memid) => participants.httpSetupCoHost({ ...own, memid, isCoHost: false }),
  spotlight: (own, memid) => participants.httpSetUpSpotlightVideo({ ...own, memid, isSpotlight: true }),
  'lower a hand': (own, memid) => participants.httpSetMemberHandleDown({ ...own, memid }),
  'lower all hands': (own) => participants.httpAllMemberHandleDown(own),
  rename: (own, memid) =>
    participants.httpChangeMeetingMemberName({ ...own, memid, mem_type: 1, username: '新名' }),
  'stop a share': (own, memid) => participants.httpCloseMemberShare({ ...own, memid }),
  settings: (own) => meeting.httpUpdateMeetingSet({ ...own, settings: { is_lock: 1 } }),
  record: (own) => meeting.httpMeetingCloudRecord({ ...own, action: CloudRecord.start }),
  'create groups': (own) =>
    groups.httpCreateAndStartGroup({ ...own, state: GroupAction.create, mode: 2, group_num: 2 }),
  'add a group': (own) => groups.httpAddMeetingGroup({ ...own, group_name: '第三组' }),
  'start groups': (own) => groups.httpCreateAndStartGroup({ ...own, state: GroupAction.start }),
  broadcast: (own) => groups.httpMeetingGroupSendBroadcast({ ...own, content: '还有五分钟' }),
  'end groups': (own) => groups.httpCreateAndStartGroup({ ...own, state: GroupAction.end }),
  'send to the waiting room': (own, memid) =>
    participants.httpTransferRoom({ ...own, action: Transfer.intoWaitingRoom, memids: [memid] }),
  admit: (own, memid) =>
    participants.httpTransferRoom({ ...own, action: Transfer.intoMeeting, memids: [memid] }),
  'make host': (own, memid) => participants.httpSetupHost({ ...own, memid }),
};

test('the service accepts host operations only from the host', async () => {
  const host = await enter(1, () => JOIN('10000001'));
  const attendee = await enter(3, () => JOIN('10000001'));
  for (const [name, act] of Object.entries(HOST_OPERATIONS)) {
    actAs(attendee);
    expect([name, await outcome(act(attendee, host.operator))]).toEqual([name, '303403']);
    actAs(host);
    expect([name, await act(host, attendee.operator)]).toMatchObject([name, { ok: true }]);
  }
  await value(participants.httpTakeBackHost(host));
  await value(
    participants.httpRemoveMeetingMember({
      ...host,
      memid: attendee.operator,
      mem_type: 1,
      mayRejoin: false,
    }),
  );
  await server.signIn(3);
  expect(await outcome(meeting.httpJoinMeeting({ confid: '10000001', password: '', username: '' }))).toBe(
    '303012',
  );
});

test('every member can raise a hand, rename themselves, chat and invite', async () => {
  const host = await enter(4, () => meeting.httpCreateMeeting({ conf_type: 1 }));
  const own = await enter(5, () => JOIN(host.confid));
  const chat = (msg: string) =>
    participants.httpSendChatMsg({
      uuid: own.uuid,
      message: { msg_to_type: 1, sender: own.operator, content: { msg } },
    });
  const call = { mem_device_type: 4, target: 'a@b.invalid', pairing_code: '' };

  await value(participants.httpHandleUp({ ...own, isUp: true, reason: '' }));
  expect(await outcome(participants.httpHandleUp({ ...host, isUp: true, reason: '' }))).toBe('303403');
  await value(participants.httpChangeSelfName({ ...own, username: '小陈' }));
  expect(await outcome(participants.httpChangeSelfName({ ...own, username: '' }))).toBe('100400');
  await value(chat('好'));
  expect(await outcome(chat(''))).toBe('100400');
  const { data } = await value(participants.httpInviteSip({ ...own, ...call }));
  const [{ invite_id }] = data as [{ invite_id: string }];
  await value(participants.httpCancelSipInvite({ ...own, invite_id }));
  expect(await outcome(participants.httpCancelSipInvite({ ...own, invite_id: '' }))).toBe('001');
  const invitees = [{ username: '李四', usertel: '1' }];
  await value(participants.httpInvite5GVolte({ ...own, invitees }));
  expect(await outcome(participants.httpInvite5GVolte({ ...own, invitees: [] }))).toBe('001');
  expect(await outcome(participants.httpMeetingShareViewersEditAnnotation({ ...own, isAllowed: true }))).toBe(
    '303403',
  );
  const painting = { ...own, target_memid: host.operator, data: '{}' };
  expect(await outcome(participants.httpMeetingSharePainting(painting))).toBe('303403');
});

test('creates groups, moves a member and asks the host to join the group', async () => {
  const host = await enter(6, () => meeting.httpCreateMeeting({ conf_type: 1 }));
  const own = await enter(7, () => JOIN(host.confid));
  actAs(host);
  await value(
    groups.httpCreateAndStartGroup({
      ...host,
      state: GroupAction.createAndStart,
      mode: 2,
      group_num: 2,
    }),
  );
  const [first, second] = (await value(meeting.httpGetMeetingInfo(host.uuid))).group!.group_list_info!;
  const change = { ...host, group_uuid: second!.uuid };
  await value(groups.httpEditMeetingGroup({ ...change, group_name: '新组' }));
  await value(groups.httpDeleteMeetingGroup(change));
  expect(await outcome(groups.httpDeleteMeetingGroup({ ...host, group_uuid: '' }))).toBe('001');

  const move = { ...host, mems: [own.operator], from: host.uuid, to: first!.uuid };
  actAs(own);
  expect(await outcome(groups.httpMoveMeetingGroupMember({ ...move, operator: own.operator }))).toBe(
    '303403',
  );
  actAs(host);
  await value(groups.httpMoveMeetingGroupMember(move));
  const everybody = await value(groups.httpGetGroupMeetingAllMember(host));
  expect(everybody.find(({ memid }) => memid === own.operator)?.group_uuid).toBe(first!.uuid);

  actAs(own);
  const ask = { uuid: host.uuid, operator: own.operator, group_uuid: first!.uuid };
  expect(await outcome(groups.httpMeetingGroupInviteHost(ask))).toBe('303403');
  const there = await value(
    meeting.httpJoinMeetingGroupDiscussion({ uuid: first!.uuid, memid: own.operator }),
  );
  if (there.token) session.meetingToken = there.token;
  await value(groups.httpMeetingGroupInviteHost(ask));
  expect(await outcome(meeting.httpJoinMeetingGroupDiscussion({ uuid: '', memid: own.operator }))).toBe(
    '001',
  );
});

test('schedules, changes, starts and cancels meetings', async () => {
  await server.signIn(8);
  const start_time = toWire(new Date(Date.now() + 3600_000));
  const order = { ...reservations.newReservation(), start_time, duration: 1800 };
  expect(await outcome(reservations.httpCreateOrderMeeting({ ...order, start_time: 'x' }))).toBe('100400');
  const once = await value(reservations.httpCreateOrderMeeting(order));
  const daily = await value(
    reservations.httpCreateOrderMeeting({
      ...order,
      cycle_type: 1,
      cycle_info: { cycle_end: [1, 3], cycle_interval: 1 },
    }),
  );
  expect(await value(reservations.editorOrderMeeting({ ...once, theme: '周会' }))).toMatchObject({
    theme: '周会',
  });
  expect(await outcome(reservations.editorOrderMeeting({ ...once, reserve_id: '' }))).toBe('002');

  const { data: days } = await value(reservations.httpGetOrderMeetList(1));
  const listed = days!.flatMap(({ list }) => list!.map(({ reserve_id }) => reserve_id));
  expect(listed).toEqual(expect.arrayContaining([once.reserve_id, daily.reserve_id]));
  const series = await value(reservations.httpGetCycleMeetList({ cycle_id: daily.cycle_id, page: 1 }));
  expect(series.length).toBeGreaterThan(1);

  await value(reservations.httpDeleteOrderMeeting(daily));
  expect(await outcome(reservations.httpDeleteOrderMeeting(daily))).toBe('303061');
  expect(await value(meeting.httpStartOrderMeeting({ reserve_id: once.reserve_id! }))).toMatchObject({
    conf: { theme: '周会' },
  });
  expect(await outcome(meeting.httpStartOrderMeeting({ reserve_id: 'x' }))).toBe('303061');
  await server.signIn(9);
  expect(await outcome(meeting.httpJoinBeHostMeeting({ uuid: 'x', password: '', username: '' }))).toBe(
    '303001',
  );
  await value(meeting.httpJoinBeHostMeeting({ uuid: once.uuid!, password: '', username: '' }));
});

test('finds a past meeting and its recording, and publishes its minutes', async () => {
  const host = await enter(10, () => meeting.httpCreateMeeting({ conf_type: 1, theme: '只此一次' }));
  await value(meeting.httpMeetingCloudRecord({ ...host, action: CloudRecord.start }));
  expect(await outcome(meeting.httpEndMeeting({ ...host, operator: undefined }))).toBe('002');
  expect(await value(meeting.httpEndMeeting(host))).toBe('操作成功');
  await server.signIn(10);
  const userid = userDefault.userid.value!;

  const past = await value(history.httpGetMeetingHistory({ page: 1, theme: '只此一次' }));
  expect(past.data).toEqual([expect.objectContaining({ uuid: host.uuid, theme: '只此一次' })]);
  expect(await outcome(history.httpGetMeetingHistory({ page: -1 }))).toBe('002');
  const { data: people } = await value(history.httpGetMeetingHistoryMember(host.uuid));
  expect(people).toEqual([expect.objectContaining({ userid })]);
  expect(await outcome(history.httpGetMeetingHistoryMember('x'))).toBe('303001');

  const { data: recorded } = await value(recordings.getMeetingRecordHistory(userid));
  expect(recorded).toEqual([expect.objectContaining({ theme: '只此一次' })]);
  const confseqid = recorded![0]!.seqid!;
  expect((await value(recordings.searchHistoryMeeting({ userid, page: 1, theme: 'x' }))).data).toEqual([]);
  expect(await value(recordings.getMeetingRecordContent(confseqid))).toContainEqual(
    expect.objectContaining({ filepath: expect.any(String) }),
  );
  expect(await outcome(recordings.getMeetingRecordContent('x'))).toBe('303001');
  const minutes = { confseqid, content: '<p>好</p>', publisher: '徐来', number: '1' };
  await value(recordings.createMeetSummary(minutes));
  expect(await outcome(recordings.createMeetSummary({ ...minutes, confseqid: 'x' }))).toBe('303001');
  const { data: found } = await value(recordings.getPastMeeting({ userid, seqid: confseqid }));
  expect(found).toEqual([expect.objectContaining({ summary: expect.stringContaining('好') })]);
});

test('saves roll calls and default settings, and loads templates', async () => {
  await server.signIn(11);
  const userid = userDefault.userid.value!;
  const task = { userid, ctype: signIn.SignInRange.both, timing: 300, names: ['姓名'] };
  const id = await value(signIn.createSignIn(task));
  expect(await value(signIn.updateSignIn({ ...task, id, timing: 0 }))).toBe(id);
  expect(await value(signIn.querySignIn(id))).toMatchObject({ data: { id, timing: '0', state: '0' } });
  await value(signIn.stopSignIn({ confid: '1', signinid: id }));
  expect(await value(signIn.queryUserSignIn({ id, userid }))).toMatchObject({
    data: { state: '1', issign: '0' },
  });
  expect(await value(signIn.querySignInMemberList(id))).toMatchObject({ data: { normal_user: [] } });
  expect(await outcome(signIn.querySignIn('x'))).toBe('304001');
  await server.signIn(12);
  expect(await outcome(signIn.stopSignIn({ confid: '1', signinid: id }))).toBe('303403');

  const items = await value(configuration.httpGetMeetSettingUI());
  const item = items.find(({ titlekey }) => titlekey === 'is_enable_waiting_room')!;
  await value(configuration.httpUpdateMeetSettingUI({ items: [item], value: '1' }));
  expect(await value(configuration.httpGetMeetSettingUI())).toContainEqual({ ...item, userconfigvalue: '1' });
  expect(await outcome(configuration.httpUpdateMeetSettingUI({ items: [{ id: 1 }], value: '1' }))).toBe(
    '100400',
  );
  expect(await value(getAllTemplate(userDefault.userid.value!))).toEqual(expect.any(Array));
});

test('changes groups and viewers of meetings in the host app', async () => {
  await server.signIn(1);
  const [withGroups, live] = ['20000001', '20000002'];
  expect(await value(host.getMeetingInfo('1'))).toEqual([]);
  expect(await value(host.getMeetingInfo(live))).toMatchObject([
    { confidtype: '2', isallowfreejoingroup: '1' },
  ]);
  const [group] = (await value(host.getAllGroupInfoInMeeting(withGroups)))!.groupinfo!;
  expect(await value(host.getAllGroupInfoInMeeting(live))).toBeUndefined();
  const member = { confid: withGroups, gid: group!.gid!, uid: ['z'] };
  await value(host.meetingMemberJoinGroup({ ...member, isLive: false }));
  await value(host.groupDeleteUserInMeeting(member));
  expect(await outcome(host.groupDeleteUserInMeeting({ ...member, gid: 'x' }))).toBe('303053');
  await value(host.zoomConfStarted({ confid: withGroups }));
  expect(await value(host.changeHost({ confid: '1', memid: 'm' }))).toMatchObject({ result: 303001 });
  expect(await value(host.changeHost({ confid: withGroups, memid: 'm' }))).toMatchObject({ result: 0 });

  const viewer = { confid: live, memid: 'm' };
  const chat = {
    content: '好',
    tomeetingid: live,
    frommemid: 'm',
    fromusername: '张三',
    isExpression: false,
  };
  const steps = [
    webinar.liveServerMemberIncomings,
    webinar.liveServerMemberHealthCheck,
    webinar.liveMemberHandUp,
    webinar.liveMemberHandDown,
    webinar.liveServerMemberLeaves,
  ];
  for (const step of steps) expect(await value(step(viewer))).toMatchObject({ result: 0 });
  expect(await value(webinar.liveMemberHandUp(viewer))).toMatchObject({ result: 303404 });
  expect(await value(webinar.sendLiveChatMessage(chat))).toMatchObject({ result: 0 });
  expect(await value(webinar.sendLiveChatMessage({ ...chat, content: '' }))).toMatchObject({
    result: 100400,
  });
  await value(webinar.liveMemberHandAllDown(live));
  expect(await outcome(webinar.liveMemberHandAllDown('1'))).toBe('303001');
});
