import { computed, type ReadonlySignal } from '@preact/signals';
import { announcesHost } from '../../../api/records/entry';
import { Role } from '../../../api/records/member';
import { clock } from '../../../core/clock';
import { atEnd, endsWhen, whenever } from '../../../core/lifetime';
import { navigation } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import type { Moments } from '../../../meeting/moments';
import { playRings } from '../../../platform/ring';
import { type Question, showAlert } from '../../../ui/above/alerts';
import { showNotice } from '../../../ui/above/notice';
import type { InRoomController } from './InRoomController';

const REQUESTS: Record<Moments['HostRequest'], Question> = {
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
const PAUSE = 2000;

const RECORDED: Question = {
  title: '会议正在录制中',
  content: '有参会人在他们的设备上开启了录制，点击“继续参会”，表示接受录制。\n如介意被录制，请点击“离开会议”',
  confirm: '继续参会',
  cancel: '离开会议',
};

const EARLY: Question = { title: '会议即将开始', content: '请等待主持人进入会议', confirm: '知道了' };

/** Tells the person what happens in the room, and asks what the host wants to know. */
export function followMoments(room: InRoomController) {
  const { meeting, life } = room;
  announcePeople(room);
  answerRequests(room);
  announceCards(room);
  const stop = whenever(meeting.recording.isNoticeOpen, (shown) => askWhetherToStay(room, shown));
  atEnd(life, stop);
  const { isMainMeeting } = meeting.groups;
  const hasHost = computed(() => meeting.members.hostMember.value !== undefined);
  if (isMainMeeting.value && announcesHost(meeting.settings.value))
    void showAlert(EARLY, endsWhen(hasHost, life));
}

function announcePeople({ meeting: { events }, life }: InRoomController) {
  let stopRings = () => {};
  let quietUntil = 0;
  atEnd(life, () => stopRings());
  events.on(
    'memberJoined',
    ({ username }) => {
      if (clock.elapsed() < quietUntil) return;
      quietUntil = clock.elapsed() + PAUSE;
      if (userDefault.joinMeetPrompt.value) {
        stopRings();
        stopRings = playRings();
      }
      if (userDefault.joinMeetShowName.value && username) void showNotice(`${username}加入会议`);
    },
    life,
  );
  events.on('HostChangeEvent', ({ username }) => void showNotice(`${username}已成为主持人`), life);
  events.on(
    'CoHostChangeEvent',
    ({ role, username }) => role === Role.coHost && void showNotice(`${username}已成为主讲人`),
    life,
  );
}

/** A card tells of groups, and what the host says. There is none to see below another page, and while one may draw. */
function announceCards({ meeting: { events }, cards, annotationAllowed, life }: InRoomController) {
  const tell = (text: string) => () => {
    const isSeen =
      /InMeeting|ShareWhiteboardPage/.test(navigation.current.peek() ?? '') && !annotationAllowed.peek();
    if (!isSeen) void showNotice(text);
  };
  const announce = (card: ReadonlySignal<unknown>, text: string) => {
    const isShown = computed(() => card.value !== undefined);
    atEnd(life, whenever(isShown, tell(text)));
  };
  announce(cards.toMain.left, '主持人已结束了分组讨论');
  announce(cards.toGroup.left, '主持人已将您移至其他讨论组');
  announce(cards.groupStart, '分组讨论已开始，请尽快加入');
  events.on('ReceiveBroadcast', tell('主持人发送了一条广播'), life);
  events.on('MeetingGroupInviteHost', tell('成员邀请您加入讨论组'), life);
}

function answerRequests({ meeting, life, changeMic, changeCamera }: InRoomController) {
  const agreed = {
    mic: () => changeMic(true, true),
    camera: () => changeCamera(true, true),
    meetingTime: () => meeting.confirmTimeoutWarning(),
  };
  const asked = new Set<Moments['HostRequest']>();
  meeting.events.on(
    'HostRequest',
    async (what) => {
      if (asked.has(what)) return;
      asked.add(what);
      const answer = await showAlert(REQUESTS[what], life);
      // otherwise a host who repeats a request all the time keeps the user from leaving
      if (what !== 'meetingTime') clock.after(REPEATED_REQUEST_PAUSE_MS, () => asked.delete(what), life);
      if (answer) await agreed[what]();
    },
    life,
  );
}

async function askWhetherToStay({ meeting }: InRoomController, life: AbortSignal) {
  const stays = await showAlert(RECORDED, life);
  if (stays === false) meeting.leaveMeeting();
  else if (!life.aborted) meeting.recording.closeNotice();
}
