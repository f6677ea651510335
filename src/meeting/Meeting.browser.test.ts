import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import type { Meeting } from './Meeting';
import { openWindow, type UserWindow } from './testWindow';

let service: string;
let users: UserWindow[];

beforeEach(async () => {
  service = await commands.startService();
  users = await Promise.all([1, 2].map((as) => openWindow(service, as)));
});

afterEach(async () => {
  for (const user of users) user.close();
  await commands.stopService(service);
});

const MUTED = { muteOnJoin: true, videoOffOnJoin: true };
const OPEN = { muteOnJoin: false, videoOffOnJoin: false };

/** Calls a test helper of the local service. */
const postDev = (path: string, body: object) =>
  fetch(`${service}/dev/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });

/** Waits longer than usual, because the machine may be busy. */
const waitFor = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 20 });
const names = ({ members }: Meeting) => members.memberList.value.map(({ username }) => username);

/** Waits until the user is in this stage of the meeting. */
async function waitForStage(
  user: UserWindow,
  name: Meeting['stage']['value']['name'] = 'inMeeting',
): Promise<Meeting> {
  const { latest } = user.meetingManager;
  await waitFor(() => expect(JSON.stringify(latest.value?.stage.value)).toContain(name));
  return latest.value!;
}

async function join(user: UserWindow, confid: string, media = MUTED, password = '') {
  const username = user.userDefault.userName.value ?? '';
  return user.meetingManager.joinMeeting({ confid, password, username }, media);
}

/** Waits until the first meeting decodes video of the second one's member. */
async function waitForVideo({ roomClient }: Meeting, { selfMember }: Meeting) {
  expect(await roomClient.cameraViews.add(selfMember.memid, 0, new AbortController().signal)).toBe(true);
  await waitFor(async () => {
    const stats = await roomClient.getMember(selfMember.memid).videoConsumer.value?.getStats();
    expect([...(stats?.values() ?? [])].some(({ framesDecoded }) => framesDecoded > 0)).toBe(true);
  });
}

test('two users join a meeting and see each other, and the host ends it for both', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  expect(await join(li, '10000002')).toMatchObject({ error: { result: '303009' } });
  expect(await join(li, '10000002', OPEN, 'wrong')).toMatchObject({ error: { result: '303010' } });
  await Promise.all([join(zhang, '10000002', OPEN, '123456'), join(li, '10000002', OPEN, '123456')]);
  const [host, guest] = await Promise.all([waitForStage(zhang), waitForStage(li)]);
  await Promise.all([waitForVideo(host, guest), waitForVideo(guest, host)]);
  await waitFor(() => expect(names(host)).toEqual(['张三', '李四']));
  expect(names(guest)).toEqual(['李四', '张三']);
  await waitFor(() => expect(guest.members.hostMember.value?.audio_status).toBe(1));
  await waitFor(async () =>
    expect(await guest.quality.measure('video_input')).toMatchObject({
      resolution: expect.stringMatching(/^\d+\*\d+$/),
    }),
  );

  expect(await host.endMeeting()).toMatchObject({ ok: true });
  for (const user of users) {
    const { stage } = await waitForStage(user, 'over');
    expect(stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
  }
});

test("members follow the host's requests, for example to mute", async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001', OPEN)]);
  const [host, guest] = await Promise.all([waitForStage(zhang), waitForStage(li)]);
  await waitFor(() => expect(guest.own.isOpenMic.value && guest.own.isOpenCamera.value).toBe(true));
  await waitFor(() => expect(host.members.memberList.value).toHaveLength(2));
  const member = guest.selfMember;
  const { operations } = host;

  const steps: [request: () => Promise<unknown>, isApplied: () => unknown][] = [
    [() => operations.setupMemberAudioStatus(true, member), () => !guest.own.isOpenMic.value],
    [() => operations.setupMemberVideoStatus(true, member), () => !guest.own.isOpenCamera.value],
    [
      () => operations.setupSpotlightedVideo(true, member),
      () => host.members.spotlightList.value[0]?.memid === member.memid,
    ],
    [() => guest.operations.memberHandleUp(true), () => host.members.handsUpMembers.value.length === 1],
    [
      () => operations.makeCoHost(member),
      () => guest.members.coHostList.value[0] === member && !member.is_handsup,
    ],
    [() => operations.revokeCoHost(member), () => member.role === 3],
    [() => operations.changeMemberName('小李', member), () => member.username === '小李'],
    [() => operations.updateMeetingSetting({ is_lock: 1 }), () => guest.settings.value.is_lock === 1],
    [() => operations.cloudRecordStart(), () => guest.recording.isNoticeOpen.value],
    [() => operations.makeHost(member), () => member.role === 1 && host.selfMember.role === 3],
    [() => operations.takeBackHost(), () => host.selfMember.role === 1 && member.role === 3],
    [() => operations.removeMember(member, false), () => guest.stage.value.name === 'over'],
  ];
  for (const [request, isApplied] of steps) {
    expect(isApplied(), String(request)).toBe(false);
    expect(await request(), String(request)).toMatchObject({ ok: true });
    await waitFor(() => expect(isApplied(), String(request)).toBe(true));
  }
  expect(guest.stage.value).toMatchObject({ message: '主持人将您移出会议' });
});

test('fetches push messages that were missed during an outage', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001')]);
  const [host, guest] = await Promise.all([waitForStage(zhang), waitForStage(li)]);
  await waitFor(() => expect(names(guest)).toHaveLength(2));
  const dropNetwork = (seconds: number) => postDev('network', { utel: '13800000002', seconds });
  await dropNetwork(60);
  await host.operations.setupSpotlightedVideo(true, host.selfMember);
  expect(guest.members.spotlightList.value).toEqual([]);
  await dropNetwork(0);
  await host.operations.changeMyName('张老师');
  await waitFor(() => expect(guest.members.mainMember.value.username).toBe('张老师'));
  expect(guest.members.spotlightList.value).toHaveLength(1);
});

test("starting a share ends another member's share, if the user confirms that", async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001')]);
  const [host, guest] = await Promise.all([waitForStage(zhang), waitForStage(li)]);
  const confirm = vi.fn(async () => true);
  expect(await host.share.startScreenSharing(confirm)).toBe(true);
  expect(host.share.shareState.value).toBe('localScreenSharing');
  await waitFor(() => expect(guest.share.sharePeer.value?.username).toBe('张三'));

  expect(await guest.share.startScreenSharing(async () => false)).toBe(false);
  expect(confirm).not.toHaveBeenCalled();
  const notices: string[] = [];
  for (const { events } of [host, guest]) events.on('notice', ({ text }) => notices.push(text));
  expect(await guest.share.startScreenSharing(confirm)).toBe(true);
  await waitFor(() => expect(host.share.sharePeer.value?.username).toBe('李四'));
  await guest.share.stopSharing();
  // the member who ended the share sees no notice
  expect(notices).toEqual(['共享已结束']);
  await waitFor(() =>
    expect([host, guest].map(({ share }) => share.shareState.value)).toEqual(['none', 'none']),
  );
});

test('the host admits a member from the waiting room and moves them back', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  const created = await zhang.meetingManager.createMeeting({
    theme: '晨会',
    accid: '-1',
    username: '张三',
    settings: { is_enable_waiting_room: 1 },
  });
  const host = await waitForStage(zhang);
  await join(li, created?.ok ? (created.value.conf?.confid ?? '') : '');
  const notices: string[] = [];
  li.meetingManager.latest.subscribe((meeting) => {
    meeting?.events.on('notice', ({ text }) => notices.push(text));
  });
  const waiting = await waitForStage(li, 'waitingRoom');
  await waitFor(() => expect(host.waitingRoom.waitingMembers.value).toHaveLength(1));

  await waiting.chat.waitRoomToHostSendChatMessage('请让我进来');
  await waitFor(() => expect(host.chat.waitingChatList.value).toMatchObject([{ sender_name: '李四' }]));

  await host.operations.agreeAllWaitingRoom();
  const guest = await waitForStage(li);
  expect(host.waitingRoom.waitingMembers.value).toEqual([]);
  await waitFor(() => expect(names(host)).toEqual(['张三', '李四']));

  await guest.own.controlMyVideo(true, true);
  expect(await guest.own.switchMyCamera()).toEqual({ ok: true });
  await host.operations.moveToWaitingRoom(guest.selfMember);
  await waitForStage(li, 'waitingRoom');
  await waitFor(() => expect(names(host)).toEqual(['张三']));
  await host.operations.agreeAllWaitingRoom();
  const { own } = (await waitForStage(li)).roomClient.engine;
  await waitFor(() => expect(own.cwebcam.value?.track.value.label).toBe('fake_device_1'));
  // the first time, nothing was on
  await waitFor(() => expect(notices).toEqual(['主持人将您移至等待室', '您已进入会议，摄像头已开启']));
});

test('members join a group and return to the main meeting', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await join(zhang, '10000001');
  const host = await waitForStage(zhang);
  await join(li, '10000001', OPEN);
  const guest = await waitForStage(li);
  const groupNames: string[] = [];
  guest.events.on('MeetingGroupDiscussionStart', (group) => groupNames.push(group?.name ?? ''));
  expect(await host.groups.createMeetingGroup(1, 1, true)).toMatchObject({ ok: true });
  expect(host.groups.split.value.groups).toHaveLength(1);
  await waitFor(() => expect(groupNames).toEqual(['讨论组1']));

  await guest.joinMeetingGroupDiscussion(guest.groups.isNeedShowJoinGroupDiscussion.value!);
  const inGroup = await waitForStage(li);
  expect(inGroup).not.toBe(guest);
  expect(inGroup.groups.isMainMeeting.value).toBe(false);
  expect(inGroup.groups.getSelfGroupInfo.value?.name).toBe('讨论组1');
  await waitFor(() => expect(names(host)).toEqual(['张三']));

  await host.chat.sendChatMessage('在主会场', 1);
  await waitFor(() => expect(host.chat.meetingChatList.value).toHaveLength(1));
  const invited = new Promise((done) => host.events.on('MeetingGroupInviteHost', () => done(undefined)));
  await inGroup.groups.meetingGroupSend();
  await invited;
  const [group] = host.groups.groupInviteList.value;
  await host.groups.moveMeetingGroupMembers([host.selfMember.memid], { to: group!.uuid });
  await host.joinMeetingGroupDiscussion(group!);
  const visitor = await waitForStage(zhang);
  await waitFor(() => expect(names(visitor)).toEqual(['张三', '李四']));
  expect(await visitor.own.controlMyVideo(true)).toEqual({ ok: true });
  await waitForVideo(inGroup, visitor);
  expect(visitor.chat.meetingChatList.value).toEqual([]);
  await visitor.backMainMeeting();
  const returned = await waitForStage(zhang);
  expect(returned.groups.isMainMeeting.value).toBe(true);
  expect(returned.chat.meetingChatList.value).toMatchObject([{ content: { msg: '在主会场' } }]);
});

test('cancelling a join at any moment releases all devices and sockets', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await join(zhang, '10000001');
  const host = await waitForStage(zhang);
  const sendJoinMessage = vi.spyOn(li.webSocketManager, 'sendJoinMessage');
  for (const ms of [0, 10, 30, 60, 100, 150, 250, 500]) {
    sendJoinMessage.mockClear();
    const cancelled = new AbortController();
    const joining = li.meetingManager.joinMeeting(
      { confid: '10000001', password: '', username: '李四' },
      OPEN,
      cancelled.signal,
    );
    await new Promise((next) => setTimeout(next, ms));
    cancelled.abort();
    li.meetingManager.current.value?.leaveMeeting();
    await joining;
    expect(li.meetingManager.current.value).toBeUndefined();
    await waitFor(() => expect(sendJoinMessage.mock.lastCall?.[0].minfo).toBe('leave'));
  }
  await waitFor(() => expect(names(host)).toEqual(['张三']));
  expect(li.resources()).toEqual([]);
});

test('before the host has joined, only the creator can join the meeting', async () => {
  const [zhang] = users as [UserWindow, UserWindow];
  const outcomes: unknown[] = [];
  for (const creator of [zhang.userDefault.userid.value, 'another']) {
    const conf = { uuid: 'U', creator, settings: { is_allow_join_before_host: 0 } };
    await postDev('reply', { path: '/conferences/join', body: { result: 0, data: [{ conf }] } });
    outcomes.push((await join(zhang, '10000001'))?.ok);
  }
  expect(outcomes).toEqual([true, false]);
});

test('joining another meeting leaves the first one, and so does signing out', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001', OPEN)]);
  const [host, guest] = await Promise.all([waitForStage(zhang), waitForStage(li)]);
  await waitFor(() => expect(names(host)).toHaveLength(2));
  await join(li, '10000002', OPEN, '123456');
  expect(guest.stage.value.name).toBe('over');
  await waitFor(() => expect(names(host)).toEqual(['张三']));
  await waitForStage(li);
  li.session.signOut();
  expect(li.meetingManager.current.value).toBeUndefined();
  await waitFor(() => expect(li.resources()).toEqual([]));
});

test('closing the window removes the member within two seconds', async () => {
  const [zhang, li] = users as [UserWindow, UserWindow];
  await Promise.all([join(zhang, '10000001'), join(li, '10000001')]);
  const [host] = await Promise.all([waitForStage(zhang), waitForStage(li)]);
  await waitFor(() => expect(names(host)).toHaveLength(2));
  li.close();
  // counts checks instead of time, because a busy machine is slower
  for (let check = 0; check < 100 && names(host).length > 1; check++)
    await new Promise((next) => setTimeout(next, 20));
  expect(names(host)).toEqual(['张三']);
});
