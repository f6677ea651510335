import { computed, type ReadonlySignal } from '@preact/signals';
import { announcesHost } from '../../../api/records/entry';
import { Role } from '../../../api/records/member';
import { abortWhen, onAbort, whileTrue } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { navigation } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import type { MeetingEvents } from '../../../meeting/meetingEvents';
import { playRings } from '../../../platform/ring';
import { type Question, showAlert } from '../../../ui/overlays/alerts';
import { showNotice } from '../../../ui/overlays/notice';
import type { InRoomController } from './InRoomController';

const REQUESTS: Record<MeetingEvents['HostRequest'], Question> = {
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

/** After the user has answered a request of the host, the same request is ignored for this time. */
const REPEATED_REQUEST_PAUSE_MS = 3000;

/** Of those who come at nearly the same time only the first is announced. */
const QUIET_MS = 2000;

const RECORDED: Question = {
  title: '会议正在录制中',
  content: '有参会人在他们的设备上开启了录制，点击“继续参会”，表示接受录制。\n如介意被录制，请点击“离开会议”',
  confirm: '继续参会',
  cancel: '离开会议',
};

const EARLY: Question = { title: '会议即将开始', content: '请等待主持人进入会议', confirm: '知道了' };

/** Tells the person what happens in the room, and asks what the host wants to know. */
export function followRoomEvents(controller: InRoomController) {
  const { meeting, abortSignal } = controller;
  announcePeople(controller);
  answerRequests(controller);
  announceCards(controller);
  const stop = whileTrue(meeting.recording.isNoticeOpen, (shown) => askWhetherToStay(controller, shown));
  onAbort(abortSignal, stop);
  const { isMainMeeting } = meeting.groups;
  const hasHost = computed(() => meeting.members.hostMember.value !== undefined);
  if (isMainMeeting.value && announcesHost(meeting.settings.value))
    void showAlert(EARLY, abortWhen(hasHost, abortSignal));
}

function announcePeople({ meeting: { events }, abortSignal }: InRoomController) {
  let stopRings = () => {};
  let quietUntil = 0;
  onAbort(abortSignal, () => stopRings());
  events.on(
    'memberJoined',
    ({ username }) => {
      if (clock.elapsed() < quietUntil) return;
      quietUntil = clock.elapsed() + QUIET_MS;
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

/** A card tells of groups, and what the host says. There is none to see below another page, and while one may draw. */
function announceCards({ meeting: { events }, cards, annotationAllowed, abortSignal }: InRoomController) {
  const tell = (text: string) => () => {
    const isSeen =
      /InMeeting|ShareWhiteboardPage/.test(navigation.current.peek() ?? '') && !annotationAllowed.peek();
    if (!isSeen) void showNotice(text);
  };
  const announce = (card: ReadonlySignal<unknown>, text: string) => {
    const isShown = computed(() => card.value !== undefined);
    onAbort(abortSignal, whileTrue(isShown, tell(text)));
  };
  announce(cards.toMain.secondsLeft, '主持人已结束了分组讨论');
  announce(cards.toGroup.secondsLeft, '主持人已将您移至其他讨论组');
  announce(cards.groupStart, '分组讨论已开始，请尽快加入');
  events.on('ReceiveBroadcast', tell('主持人发送了一条广播'), abortSignal);
  events.on('MeetingGroupInviteHost', tell('成员邀请您加入讨论组'), abortSignal);
}

function answerRequests({ meeting, abortSignal, changeMic, changeCamera }: InRoomController) {
  const agreed = {
    mic: () => changeMic(true, true),
    camera: () => changeCamera(true, true),
    meetingTime: () => meeting.confirmTimeoutWarning(),
  };
  const asked = new Set<MeetingEvents['HostRequest']>();
  meeting.events.on(
    'HostRequest',
    async (what) => {
      if (asked.has(what)) return;
      asked.add(what);
      const answer = await showAlert(REQUESTS[what], abortSignal);
      // otherwise a host who repeats a request all the time keeps the user from leaving
      if (what !== 'meetingTime')
        clock.after(REPEATED_REQUEST_PAUSE_MS, () => asked.delete(what), abortSignal);
      if (answer) await agreed[what]();
    },
    abortSignal,
  );
}

async function askWhetherToStay({ meeting }: InRoomController, abortSignal: AbortSignal) {
  const stays = await showAlert(RECORDED, abortSignal);
  if (stays === false) meeting.leaveMeeting();
  else if (!abortSignal.aborted) meeting.recording.closeNotice();
}
