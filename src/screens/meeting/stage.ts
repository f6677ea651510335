import { computed, effect } from '@preact/signals';
import { whileTrue } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { navigation, type Page, type RouteName } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { meetingManager } from '../../meeting/MVMeetingManager';
import type { MeetingEvents } from '../../meeting/meetingEvents';
import { webSocketManager } from '../../meeting/push/WebSocketManager';
import type { Over } from '../../meeting/stage';
import { playChime } from '../../platform/ring';
import { showAlert } from '../../ui/overlays/alerts';
import { showBusyIfSlow } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { loadAhead } from './loadAhead';

export { meetingManager, webSocketManager };

/** The page of the running meeting. Pages that are opened from it cover it and close with it. */
let meetingPage: Page | undefined;

const latestStage = computed(() => meetingManager.latest.value?.stage.value);
const isInside = computed(() => /waitingRoom|inMeeting/.test(latestStage.value?.name ?? ''));
/**
 * While the user joins a room, this is the goal and not the attempt, so that several attempts are shown as one page.
 */
const shownStage = computed(() => {
  const { value } = latestStage;
  return value && 'goal' in value ? value.goal : value;
});

whileTrue(isInside, loadAhead);

/** Shows only the last of several stages that follow each other at once. */
effect(() => {
  const stage = shownStage.value;
  clock.after(0, () => {
    if (stage === shownStage.peek()) showStage(stage);
  });
});

effect(() => {
  const meeting = meetingManager.latest.value;
  const show = ({ text, icon, hasSound }: MeetingEvents['notice']) => {
    void showNotice(text, icon);
    if (hasSound) playChime();
  };
  meeting?.events.on('notice', show, meeting.signal);
  meeting?.events.on('requestSent', showBusyIfSlow, meeting.signal);
});

function showStage(stage: (typeof shownStage)['value']) {
  const meeting = meetingManager.latest.peek();
  if (!meeting || !stage) return;
  if ('to' in stage) {
    // each attempt to join creates a new `Meeting`
    const current = () => meetingManager.current.peek();
    const page = showPage('/MeetingConnecting', { ...stage, hangUp: () => current()?.leaveMeeting() });
    page.onBack = () => {
      current()?.cancelConnecting();
      return true;
    };
  } else if (stage.name === 'over') void handleEnd(stage);
  else showPage(stage.name === 'inMeeting' ? '/InMeeting' : '/WaitingRoom', { meeting });
}

/**
 * Replaces the meeting's page, or opens the first one over the page from which the user joined. Back does nothing until
 * the new page has loaded. If the page closes during the meeting, the user leaves the meeting.
 */
function showPage<Name extends RouteName>(...page: Parameters<typeof navigation.push<Name>>): Page {
  const previous = meetingPage?.signal.aborted ? undefined : meetingPage;
  if (previous) navigation.popUntil(previous.name);
  const opened = (
    previous ? navigation.replace<Name>(previous, ...page) : navigation.push<Name>(...page)
  ) as Page;
  meetingPage = opened;
  if (!isInside.peek()) return opened;
  opened.onBack ??= () => true;
  void opened.result.then(() => {
    if (meetingPage === opened && isInside.peek()) meetingManager.current.peek()?.leaveMeeting();
  });
  return opened;
}

/** Closes the pages of the meeting and those that led into it. A form that a call has interrupted stays open. */
function closeMeeting() {
  if (meetingPage && !meetingPage.signal.aborted) {
    navigation.popUntil(meetingPage.name);
    meetingPage.close();
  }
  if (!navigation.pages.peek().some(({ options }) => options.isForm)) navigation.popUntil('/bottomTabbar');
}

async function handleEnd({ why, message, timedOut }: Over) {
  if (why === 'failed') {
    await showAlert({ title: '提示', content: message, confirm: '退出' });
    if (meetingManager.current.value) return;
  }
  if (!userDefault.loginState.value) return;
  if (navigation.has('/bottomTabbar')) closeMeeting();
  else navigation.replaceAll('/bottomTabbar');
  if (timedOut) {
    await showAlert({
      title: '会议已结束',
      content: '如需要继续开会, 请开始新会议',
      confirm: '知道了',
    });
  } else if (why !== 'failed' && message) {
    await showNotice(message);
  }
}

const isPushChannelLost = computed(() => webSocketManager.isLost.value && isInside.value);

whileTrue(isPushChannelLost, askToReconnect);

async function askToReconnect(abortSignal: AbortSignal) {
  const question = {
    title: '部分会议服务已断开',
    content: '点击“重连”，我们会尝试重新连接，连接成功后会恢复全部会议功能',
    confirm: '重连',
    cancel: '离开会议',
  };
  if ((await showAlert(question, abortSignal)) === false) meetingManager.current.value?.leaveMeeting();
  else webSocketManager.openSocket();
}
