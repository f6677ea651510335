import { computed, type ReadonlySignal } from '@preact/signals';
import { announcesHost } from '../../../api/records/entry';
import { GroupState } from '../../../api/records/meeting';
import { Role } from '../../../api/records/member';
import { abortWhen, onAbort, whileTrue } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { navigation } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import type { MeetingEvents } from '../../../meeting/meetingEvents';
import { playRings } from '../../../platform/ring';
import { type Question, showAlert } from '../../../ui/overlays/alerts';
import { showNotice } from '../../../ui/overlays/notice';
import type { InRoomController } from './InRoomController';

const REQUEST_QUESTIONS: Record<MeetingEvents['HostRequest'], Question> = {
  mic: {
    title: '解除静音',
    content: '主持人/主讲人请您开启麦克风',
    confirm: '解除静音',
    cancel: '保持静音',
  },
  camera: {
    title: '开启摄像头',
    content: '主持人/主讲人请您开启摄像头',
    confirm: '开启摄像头',
    cancel: '保持关闭',
  },
  meetingTime: {
    title: '会议即将超时',
    content: '会议剩余时长已不足10分钟，\n到时自动结束。',
    confirm: '知道了',
  },
};

/**
 * The pause between the user's answer to a request of the host and the next question. Without it, a host who sends
 * requests all the time could keep the user from leaving the meeting.
 */
const REQUEST_PAUSE_MS = 3000;

/** After announcing a new member, others aren't announced for this time. */
const JOIN_NOTICE_PAUSE_MS = 2000;

const RECORDING_QUESTION: Question = {
  title: '会议正在录制中',
  content: '有参会人在他们的设备上开启了录制，点击“继续参会”，表示接受录制。\n如介意被录制，请点击“离开会议”',
  confirm: '继续参会',
  cancel: '离开会议',
};

const HOST_IS_AWAY: Question = { title: '会议即将开始', content: '请等待主持人进入会议', confirm: '知道了' };

/** Tells the user about events in the room, and asks them to answer requests of the host and the service. */
export function handleRoomEvents(controller: InRoomController) {
  const { meeting, abortSignal } = controller;
  announceMembers(controller);
  answerRequests(controller);
  announceCards(controller);
  const stop = whileTrue(meeting.recording.isNoticeOpen, (isOpen) => askAboutRecording(controller, isOpen));
  onAbort(abortSignal, stop);
  const { isMainMeeting, group } = meeting.groups;
  const hasHost = computed(() => meeting.members.hostMember.value !== undefined);
  const { state } = group.value;
  // a host who has started groups may still be in one of them
  const hasBegun = !isMainMeeting.value || state === GroupState.running || state === GroupState.ended;
  if (!hasBegun && announcesHost(meeting.settings.value))
    void showAlert(HOST_IS_AWAY, abortWhen(hasHost, abortSignal));
}

function announceMembers({ meeting: { events }, abortSignal }: InRoomController) {
  let stopRings = () => {};
  let nextNoticeAt = 0;
  onAbort(abortSignal, () => stopRings());
  events.on(
    'memberJoined',
    ({ username }) => {
      if (clock.elapsed() < nextNoticeAt) return;
      nextNoticeAt = clock.elapsed() + JOIN_NOTICE_PAUSE_MS;
      if (userDefault.joinMeetPrompt.value) {
        stopRings();
        stopRings = playRings();
      }
      if (userDefault.joinMeetShowName.value && username) void showNotice(`${username}加入会议`);
    },
    abortSignal,
  );
  events.on('HostChangeEvent', ({ username }) => void showNotice(`${username}已成为主持人`), abortSignal);
  events.on(
    'CoHostChangeEvent',
    ({ role, username }) => role === Role.coHost && void showNotice(`${username}已成为主讲人`),
    abortSignal,
  );
}

/** Shows notices about groups and broadcasts if the cards in the room are hidden by another page or by the whiteboard. */
function announceCards({ meeting: { events }, cards, annotationAllowed, abortSignal }: InRoomController) {
  const showNoticeFor = (text: string) => () => {
    const areCardsVisible =
      /InMeeting|ShareWhiteboardPage/.test(navigation.current.peek() ?? '') && !annotationAllowed.peek();
    if (!areCardsVisible) void showNotice(text);
  };
  const announce = (card: ReadonlySignal<unknown>, text: string) => {
    const hasCard = computed(() => card.value !== undefined);
    onAbort(abortSignal, whileTrue(hasCard, showNoticeFor(text)));
  };
  announce(cards.moveToMain.secondsLeft, '主持人已结束了分组讨论');
  announce(cards.moveToGroup.secondsLeft, '主持人已将您移至其他讨论组');
  announce(cards.groupStart, '分组讨论已开始，请尽快加入');
  events.on('ReceiveBroadcast', showNoticeFor('主持人发送了一条广播'), abortSignal);
  events.on('MeetingGroupInviteHost', showNoticeFor('成员邀请您加入讨论组'), abortSignal);
}

/** Asks the user whether to do what the host requests, one question after the other. */
function answerRequests({ meeting, abortSignal, changeMic, changeCamera }: InRoomController) {
  const isOn = {
    mic: () => meeting.own.isMicWanted.value,
    camera: () => meeting.own.isCameraWanted.value,
  };
  const accept = { mic: () => changeMic(true, true), camera: () => changeCamera(true, true) };
  const requests = new Set<keyof typeof accept>();
  // the loop also handles requests that are added while it runs
  const askAll = ignoreWhileBusy(async () => {
    for (const request of requests) {
      const isQuestionNeeded = !isOn[request]();
      const isAccepted = isQuestionNeeded && (await showAlert(REQUEST_QUESTIONS[request], abortSignal));
      requests.delete(request);
      if (isAccepted) void accept[request]();
      if (isQuestionNeeded) await clock.sleep(clock.pause(REQUEST_PAUSE_MS), abortSignal);
    }
  });
  let hasWarned = false;
  const warnOfEnd = async () => {
    if (hasWarned) return;
    hasWarned = true;
    if (await showAlert(REQUEST_QUESTIONS.meetingTime, abortSignal)) meeting.confirmTimeoutWarning();
  };
  meeting.events.on(
    'HostRequest',
    (request) => {
      if (request === 'meetingTime') return void warnOfEnd();
      requests.add(request);
      void askAll();
    },
    abortSignal,
  );
}

async function askAboutRecording({ meeting }: InRoomController, abortSignal: AbortSignal) {
  const accepts = await showAlert(RECORDING_QUESTION, abortSignal);
  if (accepts === false) meeting.leaveMeeting();
  else if (!abortSignal.aborted) meeting.recording.closeNotice();
}
