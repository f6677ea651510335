import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import type { Meeting } from './Meeting';
import { type Person, personInWindow } from './testWindow';

let service: string;
let people: Person[];

beforeEach(async () => {
  service = await commands.startService();
  people = await Promise.all([1, 2].map((as) => personInWindow(service, as)));
});

afterEach(async () => {
  for (const person of people) person.close();
  await commands.stopService(service);
});

const MUTED = { muteOnJoin: true, videoOffOnJoin: true };
const OPEN = { muteOnJoin: false, videoOffOnJoin: false };

/** What the service offers below `/dev/`. */
const tell = (path: string, body: object) =>
  fetch(`${service}/dev/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });

const patiently = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 20 });
const names = ({ members }: Meeting) => members.memberList.value.map(({ username }) => username);

async function arrives(
  person: Person,
  name: Meeting['stage']['value']['name'] = 'inMeeting',
): Promise<Meeting> {
  const { latest } = person.meetingManager;
  await patiently(() => expect(JSON.stringify(latest.value?.stage.value)).toContain(name));
  return latest.value!;
}

async function join(person: Person, confid: string, media = MUTED, password = '') {
  const username = person.userDefault.userName.value ?? '';
  return person.meetingManager.joinMeeting({ confid, password, username }, media);
}

/** Something of this member's camera is decoded here. */
async function sees({ roomClient }: Meeting, { selfMember }: Meeting) {
  expect(await roomClient.cameraViews.add(selfMember.memid, 0, new AbortController().signal)).toBe(true);
  await patiently(async () => {
    const stats = await roomClient.getMember(selfMember.memid).videoConsumer.value?.getStats();
    expect([...(stats?.values() ?? [])].some(({ framesDecoded }) => framesDecoded > 0)).toBe(true);
  });
}

test('two people meet, see each other, and the host ends the meeting for both', async () => {
  const [zhang, li] = people as [Person, Person];
  expect(await join(li, '10000002')).toMatchObject({ error: { result: '303009' } });
  expect(await join(li, '10000002', OPEN, 'wrong')).toMatchObject({ error: { result: '303010' } });
  await Promise.all([join(zhang, '10000002', OPEN, '123456'), join(li, '10000002', OPEN, '123456')]);
  const [host, guest] = await Promise.all([arrives(zhang), arrives(li)]);
  await Promise.all([sees(host, guest), sees(guest, host)]);
  await patiently(() => expect(names(host)).toEqual(['张三', '李四']));
  expect(names(guest)).toEqual(['李四', '张三']);
  await patiently(() => expect(guest.members.hostMember.value?.audio_status).toBe(1));
  await patiently(async () =>
    expect(await guest.quality.measure('video_input')).toMatchObject({
      resolution: expect.stringMatching(/^\d+\*\d+$/),
    }),
  );

  expect(await host.endMeeting()).toMatchObject({ ok: true });
  for (const person of people) {
    const { stage } = await arrives(person, 'over');
    expect(stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
  }
});

test('what the host asks for happens to the others', async () => {
  const [zhang, li] = people as [Person, Person];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001', OPEN)]);
  const [host, guest] = await Promise.all([arrives(zhang), arrives(li)]);
  await patiently(() => expect(guest.own.isOpenMic.value && guest.own.isOpenCamera.value).toBe(true));
  await patiently(() => expect(host.members.memberList.value).toHaveLength(2));
  const person = guest.selfMember;
  const { operations } = host;

  const steps: [asking: () => Promise<unknown>, happens: () => unknown][] = [
    [() => operations.setupMemberAudioStatus(true, person), () => !guest.own.isOpenMic.value],
    [() => operations.setupMemberVideoStatus(true, person), () => !guest.own.isOpenCamera.value],
    [
      () => operations.setupSpotlightedVideo(true, person),
      () => host.members.spotlightList.value[0]?.memid === person.memid,
    ],
    [() => guest.operations.memberHandleUp(true), () => host.members.handsUpMembers.value.length === 1],
    [
      () => operations.makeCoHost(person),
      () => guest.members.coHostList.value[0] === person && !person.is_handsup,
    ],
    [() => operations.revokeCoHost(person), () => person.role === 3],
    [() => operations.changeMemberName('小李', person), () => person.username === '小李'],
    [() => operations.updateMeetingSetting({ is_lock: 1 }), () => guest.settings.value.is_lock === 1],
    [() => operations.cloudRecordStart(), () => guest.recording.isNoticeOpen.value],
    [() => operations.makeHost(person), () => person.role === 1 && host.selfMember.role === 3],
    [() => operations.takeBackHost(), () => host.selfMember.role === 1 && person.role === 3],
    [() => operations.removeMember(person, false), () => guest.stage.value.name === 'over'],
  ];
  for (const [ask, happens] of steps) {
    expect(happens(), String(ask)).toBe(false);
    expect(await ask(), String(ask)).toMatchObject({ ok: true });
    await patiently(() => expect(happens(), String(ask)).toBe(true));
  }
  expect(guest.stage.value).toMatchObject({ message: '主持人将您移出会议' });
});

test('what was missed while the network was away is made up for', async () => {
  const [zhang, li] = people as [Person, Person];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001')]);
  const [host, guest] = await Promise.all([arrives(zhang), arrives(li)]);
  await patiently(() => expect(names(guest)).toHaveLength(2));
  const dropNetwork = (seconds: number) => tell('network', { utel: '13800000002', seconds });
  await dropNetwork(60);
  await host.operations.setupSpotlightedVideo(true, host.selfMember);
  expect(guest.members.spotlightList.value).toEqual([]);
  await dropNetwork(0);
  await host.operations.changeMyName('张老师');
  await patiently(() => expect(guest.members.mainMember.value.username).toBe('张老师'));
  expect(guest.members.spotlightList.value).toHaveLength(1);
});

test('one share takes over from the other, if the person wants it', async () => {
  const [zhang, li] = people as [Person, Person];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001')]);
  const [host, guest] = await Promise.all([arrives(zhang), arrives(li)]);
  const confirm = vi.fn(async () => true);
  expect(await host.share.startScreenSharing(confirm)).toBe(true);
  expect(host.share.shareState.value).toBe('localScreenSharing');
  await patiently(() => expect(guest.share.sharePeer.value?.username).toBe('张三'));

  expect(await guest.share.startScreenSharing(async () => false)).toBe(false);
  expect(confirm).not.toHaveBeenCalled();
  const told: string[] = [];
  for (const { events } of [host, guest]) events.on('notice', ({ text }) => told.push(text));
  expect(await guest.share.startScreenSharing(confirm)).toBe(true);
  await patiently(() => expect(host.share.sharePeer.value?.username).toBe('李四'));
  await guest.share.stopSharing();
  /** Who has ended it knows. */
  expect(told).toEqual(['共享已结束']);
  await patiently(() =>
    expect([host, guest].map(({ share }) => share.shareState.value)).toEqual(['none', 'none']),
  );
});

test('the host lets somebody in from the waiting room and sends them back', async () => {
  const [zhang, li] = people as [Person, Person];
  const created = await zhang.meetingManager.createMeeting({
    theme: '晨会',
    accid: '-1',
    username: '张三',
    settings: { is_enable_waiting_room: 1 },
  });
  const host = await arrives(zhang);
  await join(li, created?.ok ? (created.value.conf?.confid ?? '') : '');
  const waiting = await arrives(li, 'waitingRoom');
  await patiently(() => expect(host.waitingRoom.waitingMembers.value).toHaveLength(1));

  await waiting.chat.waitRoomToHostSendChatMessage('请让我进来');
  await patiently(() => expect(host.chat.waitingChatList.value).toMatchObject([{ sender_name: '李四' }]));

  await host.operations.agreeAllWaitingRoom();
  const guest = await arrives(li);
  expect(host.waitingRoom.waitingMembers.value).toEqual([]);
  await patiently(() => expect(names(host)).toEqual(['张三', '李四']));

  await guest.own.controlMyVideo(true, true);
  expect(await guest.own.switchMyCamera()).toEqual({ ok: true });
  await host.operations.moveToWaitingRoom(guest.selfMember);
  await arrives(li, 'waitingRoom');
  await patiently(() => expect(names(host)).toEqual(['张三']));
  await host.operations.agreeAllWaitingRoom();
  const { own } = (await arrives(li)).roomClient.engine;
  await patiently(() => expect(own.cwebcam.value?.track.value.label).toBe('fake_device_1'));
});

test('a member discusses in a group and comes back', async () => {
  const [zhang, li] = people as [Person, Person];
  await join(zhang, '10000001');
  const host = await arrives(zhang);
  await join(li, '10000001', OPEN);
  const guest = await arrives(li);
  const told: string[] = [];
  guest.events.on('MeetingGroupDiscussionStart', (group) => told.push(group?.name ?? ''));
  expect(await host.groups.createMeetingGroup(1, 1, true)).toMatchObject({ ok: true });
  expect(host.groups.split.value.groups).toHaveLength(1);
  await patiently(() => expect(told).toEqual(['讨论组1']));

  await guest.joinMeetingGroupDiscussion(guest.groups.isNeedShowJoinGroupDiscussion.value!);
  const inGroup = await arrives(li);
  expect(inGroup).not.toBe(guest);
  expect(inGroup.groups.isMainMeeting.value).toBe(false);
  expect(inGroup.groups.getSelfGroupInfo.value?.name).toBe('讨论组1');
  await patiently(() => expect(names(host)).toEqual(['张三']));

  await host.chat.sendChatMessage('在主会场', 1);
  await patiently(() => expect(host.chat.meetingChatList.value).toHaveLength(1));
  const called = new Promise((call) => host.events.on('MeetingGroupInviteHost', () => call(undefined)));
  await inGroup.groups.meetingGroupSend();
  await called;
  const [group] = host.groups.groupInviteList.value;
  await host.groups.moveMeetingGroupMembers([host.selfMember.memid], { to: group!.uuid });
  await host.joinMeetingGroupDiscussion(group!);
  const visitor = await arrives(zhang);
  await patiently(() => expect(names(visitor)).toEqual(['张三', '李四']));
  expect(await visitor.own.controlMyVideo(true)).toEqual({ ok: true });
  await sees(inGroup, visitor);
  expect(visitor.chat.meetingChatList.value).toEqual([]);
  await visitor.backMainMeeting();
  const returned = await arrives(zhang);
  expect(returned.groups.isMainMeeting.value).toBe(true);
  expect(returned.chat.meetingChatList.value).toMatchObject([{ content: { msg: '在主会场' } }]);
});

test('hanging up at any moment of the entry leaves nothing behind', async () => {
  const [zhang, li] = people as [Person, Person];
  await join(zhang, '10000001');
  const host = await arrives(zhang);
  const announced = vi.spyOn(li.webSocketManager, 'sendJoinMessage');
  for (const moment of [0, 10, 30, 60, 100, 150, 250, 500]) {
    announced.mockClear();
    const hungUp = new AbortController();
    const joining = li.meetingManager.joinMeeting(
      { confid: '10000001', password: '', username: '李四' },
      OPEN,
      hungUp.signal,
    );
    await new Promise((next) => setTimeout(next, moment));
    hungUp.abort();
    li.meetingManager.current.value?.leaveMeeting();
    await joining;
    expect(li.meetingManager.current.value).toBeUndefined();
    await patiently(() => expect(announced.mock.lastCall?.[0].minfo).toBe('leave'));
  }
  await patiently(() => expect(names(host)).toEqual(['张三']));
  expect(li.resources()).toEqual([]);
});

test('a meeting whose host is away lets in nobody but its creator', async () => {
  const [zhang] = people as [Person, Person];
  const outcomes: unknown[] = [];
  for (const creator of [zhang.userDefault.userid.value, 'another']) {
    const conf = { uuid: 'U', creator, settings: { is_allow_join_before_host: 0 } };
    await tell('reply', { path: '/conferences/join', body: { result: 0, data: [{ conf }] } });
    outcomes.push((await join(zhang, '10000001'))?.ok);
  }
  expect(outcomes).toEqual([true, false]);
});

test('whoever enters another meeting has left the first, and whoever signs out all', async () => {
  const [zhang, li] = people as [Person, Person];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001', OPEN)]);
  const [host, guest] = await Promise.all([arrives(zhang), arrives(li)]);
  await patiently(() => expect(names(host)).toHaveLength(2));
  await join(li, '10000002', OPEN, '123456');
  expect(guest.stage.value.name).toBe('over');
  await patiently(() => expect(names(host)).toEqual(['张三']));
  await arrives(li);
  li.session.signOut();
  expect(li.meetingManager.current.value).toBeUndefined();
  await patiently(() => expect(li.resources()).toEqual([]));
});

test('who closes the window is gone within two seconds', async () => {
  const [zhang, li] = people as [Person, Person];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001')]);
  const [host] = await Promise.all([arrives(zhang), arrives(li)]);
  await patiently(() => expect(names(host)).toHaveLength(2));
  li.close();
  /** A hundred looks, since a busy machine is late with them as well. */
  for (let look = 0; look < 100 && names(host).length > 1; look++)
    await new Promise((next) => setTimeout(next, 20));
  expect(names(host)).toEqual(['张三']);
});
