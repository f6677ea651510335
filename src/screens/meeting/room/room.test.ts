import { type Signal, signal } from '@preact/signals';
import { beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../../../tests/support/client';
import type { MemberDataModel } from '../../../api/records/member';
import { clock } from '../../../core/clock';
import { navigation } from '../../../core/navigation';
import { TestTime } from '../../../core/TestTime';
import { userDefault } from '../../../core/UserDefault';
import { application, simulatedCalls } from '../../../host/channels';
import { PlatformError } from '../../../host/HostPort';
import { methodChannelManager } from '../../../host/MethodChannelManager';
import { ShareType } from '../../../media/protocol';
import { aMeeting } from '../../../meeting/testing';
import * as alerts from '../../../ui/overlays/alerts';
import { boardCardsController, hostAppShowsBoard, showCardsInHostApp } from './cards/cardHandOver';
import { InRoomController } from './InRoomController';
import { handleRoomEvents } from './roomEvents';

let time: TestTime;
beforeEach(() => {
  time = new TestTime();
  userDefault.open(memoryStore());
});

function openRoom(self: MemberDataModel = {}, otherMembers = 0) {
  const meeting = aMeeting({ conf: { uuid: 'U' }, mem: { memid: 'self', role: 3, ...self } });
  const others = Array.from({ length: otherMembers }, (_, at) => ({
    memid: `m${at}`,
    username: `成员${at}`,
  }));
  meeting.members.add([{ memid: 'self', role: 3, ...self }, ...others]);
  const abortController = new AbortController();
  return { meeting, abortController, controller: new InRoomController(meeting, abortController.signal) };
}

test('turns the pages of the gallery, and leaves a page that no longer exists', async () => {
  const { meeting, controller } = openRoom({}, 9);
  const { gallery } = controller;
  expect([gallery.pageCount.value, gallery.membersOn(3).length]).toEqual([3, 2]);
  gallery.autoPageInterval.value = 5;
  gallery.autoPageTurn.value = true;
  const seen: number[] = [];
  gallery.currentPage.subscribe((page) => seen.push(page));
  await time.advance(20_000);
  gallery.currentPage.value = 1;
  await time.advance(15_500);
  expect(seen).toEqual([0, 1, 2, 3, 1]);
  gallery.currentPage.value = 3;
  gallery.currentAudioPage.value = 1;
  meeting.members.remove(['m1', 'm2']);
  expect([gallery.currentPage.value, gallery.currentAudioPage.value]).toEqual([2, 0]);
});

test('blocks screenshots while a share has a watermark', () => {
  const { meeting } = openRoom({}, 1);
  const isBlocked = [1, 0].map((share_status) => {
    meeting.changeSettings({ water_mark_mode: 1 });
    meeting.members.update([{ memid: 'm0', share_status }]);
    return simulatedCalls.findLast(({ channel }) => channel === 'captureBlocking')?.arguments;
  });
  expect(isBlocked).toEqual([{ blocked: true }, { blocked: false }]);
});

test('a count-down can be paused, and counts the overtime if that was chosen', async () => {
  const { controller } = openRoom();
  const { countDown } = controller;
  const text = () => (countDown.state.value ? countDown.text.value : 'off');
  userDefault.speakCountDownTime.value = '3';
  userDefault.speakTimeoutSet.value = true;
  countDown.start();
  const texts = [text()];
  for (let second = 0; second < 5; second++) {
    await time.advance(1000);
    texts.push(text());
  }
  expect(texts).toEqual(['0:03', '0:02', '0:01', '0:00', '0:01', '0:02']);
  countDown.pause();
  await time.advance(9000);
  expect(text()).toBe('0:02');
  countDown.resume();
  await time.advance(1000);
  expect(text()).toBe('0:03');

  userDefault.speakTimeoutSet.value = false;
  await time.advance(1000);
  expect(text()).toBe('0:04');
  countDown.start();
  await time.advance(3000);
  expect(text()).toBe('off');
  userDefault.speakCountDownTime.value = 'soon';
  countDown.start();
  expect(text()).toBe('off');
});

test('a count-down shows every second, although the timers are late', async () => {
  const { setTimer } = time;
  time.setTimer = (run, ms) => setTimer.call(time, run, ms + 7);
  const { controller } = openRoom();
  userDefault.speakCountDownTime.value = '200';
  controller.countDown.start();
  const seen: number[] = [];
  controller.countDown.state.subscribe((state) => state && seen.push(state.seconds));
  await time.advance(199_500);
  expect(seen).toEqual(Array.from({ length: 200 }, (_, at) => 200 - at));
});

test('ignores a press within 600 ms after another', async () => {
  const { controller } = openRoom();
  let pressed = 0;
  const press = controller.press(() => pressed++);
  for (const pause of [0, 300, 299, 1, 599]) {
    await time.advance(pause);
    press();
  }
  expect(pressed).toBe(2);
});

test('the microphone is switched off at once, and on again only after 600 ms', async () => {
  const { meeting, controller } = openRoom({ role: 1 });
  const { isMyAudioMuted } = meeting.roomClient.engine.own as unknown as { isMyAudioMuted: Signal<boolean> };
  vi.spyOn(meeting.own, 'controlMyMic').mockImplementation(async (open) => {
    isMyAudioMuted.value = !open;
    return { ok: true, value: undefined };
  });
  const isMicOn = [];
  for (const pause of [0, 1, 599, 1]) {
    await time.advance(pause);
    controller.pressMic();
    isMicOn.push(!isMyAudioMuted.value);
  }
  expect(isMicOn).toEqual([true, false, false, true]);

  await time.advance(5000);
  isMyAudioMuted.value = true; // by the host
  await time.advance(300);
  controller.pressMic();
  expect(isMyAudioMuted.value).toBe(true);
});

test('if the host keeps asking, the next question appears 3 s after the last answer', async () => {
  const { meeting, controller } = openRoom();
  const questions: [at: number, title: string | undefined][] = [];
  vi.spyOn(alerts, 'showAlert').mockImplementation(async ({ title }) => {
    questions.push([clock.elapsed(), title]);
    await clock.sleep(500);
    return false;
  });
  handleRoomEvents(controller);
  questions.length = 0; // it has asked the user to wait for the host
  for (let second = 0; second < 9; second++) {
    for (const device of ['mic', 'camera'] as const) meeting.events.emit('HostRequest', device);
    await time.advance(1000);
  }
  expect(questions).toEqual([
    [0, '解除静音'],
    [3500, '开启摄像头'],
    [7000, '解除静音'],
  ]);
});

test.each([
  ['a member who joins before the host', { group: { state: 2 } }, ['会议即将开始']],
  ['not one who returns while the host is in a group', { group: { state: 3 } }, []],
  ['not one who joins a group', { conf_type: 5 }, []],
])('asks to wait for the host: %s', (_, info, expected) => {
  const { meeting, controller } = openRoom();
  const shown: unknown[] = [];
  vi.spyOn(alerts, 'showAlert').mockImplementation(async ({ title }) => void shown.push(title));
  meeting.changeInfo(info);
  handleRoomEvents(controller);
  expect(shown).toEqual(expected);
});

test('the user stays in the meeting if the recording ends before they have accepted it', async () => {
  const { meeting, controller } = openRoom();
  vi.spyOn(alerts, 'showAlert').mockResolvedValue(undefined);
  const leave = vi.spyOn(meeting, 'leaveMeeting');
  handleRoomEvents(controller);
  meeting.recording.cloudStarted();
  meeting.recording.cloudStopped();
  await time.advance(1000);
  expect(leave).not.toHaveBeenCalled();
});

test('shows a card for each event, and shows a closed card again only for a new event', async () => {
  const { meeting, controller } = openRoom({ role: 1 }, 3);
  const { cards } = controller;
  const { members, waitingRoom, chat } = meeting;
  const shown = () =>
    (['waiting', 'hands', 'chat', 'groupStart', 'groupInvite', 'groupMove', 'broadcast'] as const).filter(
      (name) => cards[name].value !== undefined,
    );
  const message = { msg_to_type: 1, sender: 'm1', sender_name: '成员1', content: { msg: '好' } };

  waitingRoom.add([{ memid: 'w1', username: '小王' }]);
  members.update([{ memid: 'm1', is_handsup: 1 }]);
  chat.receive([
    { ...message, sender: 'self' },
    { ...message, msg_to_type: 2 },
  ]);
  expect(shown()).toEqual(['waiting', 'hands']);
  cards.hideWaiting();
  cards.hideHands();
  expect(shown()).toEqual([]);
  waitingRoom.add([{ memid: 'w2' }]);
  members.update([{ memid: 'm2', is_handsup: 1 }]);
  expect(cards.waiting.value).toEqual({ name: '小王', text: '等2人已进入等待室' });
  expect(cards.hands.value).toBe(2);

  chat.receive([{ ...message, receiver: 'self' }]);
  expect(cards.pressedChat?.privateSender?.memid).toBe('m1');
  await time.advance(4000);
  chat.receive([{ ...message, msg_to_type: 3 }]);
  expect(cards.pressedChat?.privateSender?.memid).toBe('m1');
  await time.advance(4000);
  expect(cards.pressedChat).toMatchObject({ receiver: '主持人', fromWaitingRoom: true });
  await time.advance(1000);
  expect(shown()).toEqual(['waiting', 'hands']);

  members.update([{ memid: 'self', role: 3 }]);
  meeting.groups.addBroadcast('三点前回来');
  expect(shown()).toEqual(['broadcast']);
});

test('a broadcast follows the user from group to group, but not back to the main meeting', () => {
  const { meeting } = openRoom();
  meeting.groups.addBroadcast('三点前回来');
  const shownIn = (conf_type?: number) => {
    const room = aMeeting({ conf: { uuid: 'U', conf_type } }, undefined, meeting.meetingSession);
    return new InRoomController(room, room.signal).cards.broadcast.value;
  };
  expect([shownIn(5), shownIn(5), shownIn()]).toEqual(['三点前回来', '三点前回来', undefined]);
});

test('while the user shares the screen, no card shows who is waiting, or a private message', () => {
  const { meeting, controller } = openRoom({ role: 1 }, 1);
  const { cards } = controller;
  meeting.waitingRoom.add([{ memid: 'w1', username: '小王' }]);
  const message = { msg_to_type: 1, sender: 'm0', sender_name: '李四', content: { msg: '涨薪' } };
  const shownWhileSharing = (displaySurface?: string) => {
    const track = signal({ getSettings: () => ({ displaySurface }) });
    const appData = { mediaStatus: { share_type: ShareType.screen } };
    (meeting.roomClient.engine.own.cscreen as Signal<unknown>).value = { appData, track };
    return [cards.waiting.value?.name, cards.chat.value?.sender, cards.chat.value?.text];
  };
  meeting.chat.receive([{ ...message, receiver: 'self' }]);
  expect(shownWhileSharing()).toEqual(['等待室', '成员', '私密消息']);
  expect(shownWhileSharing('browser')).toEqual(['小王', '李四', '涨薪']);
  meeting.chat.receive([{ ...message, msg_to_type: 3 }]);
  expect(shownWhileSharing()).toEqual(['等待室', '成员', '私密消息']);
  meeting.chat.receive([message]);
  expect(shownWhileSharing('window')).toEqual(['等待室', '李四', '涨薪']);
});

const GROUPS = [
  { uuid: 'G1', name: '第一组' },
  { uuid: 'G2', name: '第二组' },
];

test('asks a member to join their group, and moves them after 50 s', async () => {
  const { meeting, controller } = openRoom({ group_uuid: 'G1' });
  const { cards } = controller;
  const joinGroup = vi.spyOn(meeting, 'joinMeetingGroupDiscussion').mockResolvedValue();
  const returnToMain = vi.spyOn(meeting, 'backMainMeeting').mockResolvedValue();
  meeting.changeInfo({ group: { state: 3, group_list_info: GROUPS } });
  expect(cards.groupStart.value).toEqual(GROUPS[0]);
  cards.postponeGroup();
  expect(cards.groupStart.value).toBeUndefined();
  cards.gotoGroup();
  expect(joinGroup).toHaveBeenLastCalledWith(GROUPS[0]);

  meeting.changeInfo({ conf_type: 5 });
  meeting.members.update([{ memid: 'self', group_uuid: 'G2' }]);
  await time.advance(50_000);
  expect([cards.groupMove.value, cards.moveToGroup.secondsLeft.value]).toEqual([GROUPS[1], 0]);
  await time.advance(6000);
  expect(joinGroup).toHaveBeenLastCalledWith(GROUPS[1]);
  expect(cards.groupMove.value).toBeUndefined();

  meeting.groups.markEnded();
  await time.advance(38_000);
  expect(cards.moveToMain.secondsLeft.value).toBe(12);
  cards.gotoMainMeeting();
  await time.advance(60_000);
  expect(returnToMain).toHaveBeenCalledTimes(1);
});

test('cancels a move between rooms if its reason has gone before the countdown ends', async () => {
  const { meeting, controller } = openRoom({ group_uuid: 'G1' });
  const { moveToMain, moveToGroup } = controller.cards;
  const move = vi.spyOn(meeting, 'joinMeetingGroupDiscussion').mockResolvedValue();
  const returnToMain = vi.spyOn(meeting, 'backMainMeeting').mockResolvedValue();
  const group = { state: 3, group_list_info: GROUPS };
  meeting.changeInfo({ conf_type: 5, group });

  meeting.groups.markEnded();
  expect(moveToMain.secondsLeft.value).toBe(50);
  meeting.groups.changeState({ state: 3 });
  expect(moveToMain.secondsLeft.value).toBeUndefined();

  meeting.members.update([{ memid: 'self', group_uuid: 'G2' }]);
  expect(moveToGroup.secondsLeft.value).toBe(50);
  meeting.groups.changeList(() => [GROUPS[0]!]);
  expect(moveToGroup.secondsLeft.value).toBeUndefined();
  await time.advance(60_000);
  expect([...move.mock.calls, ...returnToMain.mock.calls]).toEqual([]);
});

test('the host app shows the cards over the whiteboard, until it rejects one', async () => {
  const { meeting, controller } = openRoom({ role: 1 });
  const callHostApp = vi.spyOn(application, 'call').mockResolvedValue(undefined);
  showCardsInHostApp(controller);
  const message = { msg_to_type: 1, sender: 'm1', sender_name: '李四', content: { msg: '好' } };
  const sentCalls = () => callHostApp.mock.calls.splice(0);
  meeting.chat.receive([message]);
  expect(sentCalls()).toEqual([]);

  const whiteboard = navigation.show('/ShareWhiteboardPage', () => null);
  expect(sentCalls()).toEqual([]);
  hostAppShowsBoard.value = true;
  expect(sentCalls()).toEqual([
    ['hideWait'],
    ['showChat', { sendName: '李四', receiveName: '所有人', content: '好' }],
    ['hideHand'],
    ['hideGroupStart'],
    ['hideGroupEnd'],
    ['hideGroupMove'],
    ['hideGroupInvite'],
    ['hideGroupBroadCast'],
  ]);
  await time.advance(5000);
  meeting.groups.changeList(() => GROUPS);
  for (const { uuid } of GROUPS) meeting.groups.addHostInvitation(uuid);
  expect(sentCalls()).toEqual([
    ['hideChat'],
    ['showGroupInvite', '邀请来自第一组'],
    ['showGroupInvite', '邀请来自2个讨论组'],
  ]);
  vi.spyOn(navigation, 'open').mockResolvedValueOnce(undefined);
  await methodChannelManager.platformCallHandler('hostJoinGroup', undefined);
  expect([sentCalls(), controller.cards.groupInvite.value]).toEqual([
    [['hideGroupInvite']],
    '邀请来自2个讨论组',
  ]);
  await methodChannelManager.platformCallHandler('hostNeglectGroup', undefined);
  expect(sentCalls()).toEqual([['hideGroupInvite']]);
  meeting.members.update([{ memid: 'self', role: 3 }]);
  meeting.groups.addBroadcast('三点前回来');
  sentCalls();
  await methodChannelManager.platformCallHandler('closeGroupBroadcast', undefined);
  expect([controller.cards.broadcast.value, sentCalls()]).toEqual([undefined, []]);

  callHostApp.mockRejectedValue(new PlatformError('unknown', ''));
  expect(boardCardsController.value).toBeUndefined();
  meeting.chat.receive([message]);
  await expect.poll(() => boardCardsController.value).toBe(controller);
  expect(sentCalls()).toEqual(expect.arrayContaining([['hideChat']]));
  whiteboard.close();
  hostAppShowsBoard.value = false;
});
