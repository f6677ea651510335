import { computed, effect } from '@preact/signals';
import { whileTrue } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { navigation, type Page, type RouteName } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { meetingManager } from '../../meeting/MVMeetingManager';
import { webSocketManager } from '../../meeting/push/WebSocketManager';
import type { Over } from '../../meeting/stage';
import { showAlert } from '../../ui/overlays/alerts';
import { ifSlow } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { loadAhead } from './loadAhead';

export { meetingManager };

/** The page of the running meeting: what is opened from it lies above and goes with it. */
let shown: Page | undefined;

const stage = computed(() => meetingManager.latest.value?.stage.value);
const isInside = computed(() => /waitingRoom|inMeeting/.test(stage.value?.name ?? ''));
/** One page shows the whole way, whichever rooms it leads from and to. */
const shownStage = computed(() => (stage.value && 'goal' in stage.value ? stage.value.goal : stage.value));

whileTrue(isInside, loadAhead);

/** What follows at once is one step: only the last is seen. */
effect(() => {
  const reached = shownStage.value;
  clock.after(0, () => {
    if (reached === shownStage.peek()) show(reached);
  });
});

effect(() => {
  const meeting = meetingManager.latest.value;
  meeting?.events.on('notice', ({ text, icon }) => void showNotice(text, icon), meeting.signal);
  meeting?.events.on('requestSent', ifSlow, meeting.signal);
});

function show(reached: (typeof shownStage)['value']) {
  const meeting = meetingManager.latest.peek();
  if (!meeting || !reached) return;
  if ('to' in reached) {
    /** By then it may be another one: each try to come in makes its own. */
    const current = () => meetingManager.current.peek();
    const page = place('/MeetingConnecting', { ...reached, hangUp: () => current()?.leaveMeeting() });
    page.onBack = () => {
      current()?.cancelConnecting();
      return true;
    };
  } else if (reached.name === 'over') void end(reached);
  else place(reached.name === 'inMeeting' ? '/InMeeting' : '/WaitingRoom', { meeting });
}

/**
 * Puts a page in the place of the one before it, or over the page from which the meeting was entered. Nobody is in a
 * meeting without its page: a step back waits until the page has come, and who loses it leaves.
 */
function place<Name extends RouteName>(...page: Parameters<typeof navigation.push<Name>>): Page {
  const before = shown?.signal.aborted ? undefined : shown;
  if (before) navigation.popUntil(before.name);
  const opened = (
    before ? navigation.replace<Name>(before, ...page) : navigation.push<Name>(...page)
  ) as Page;
  shown = opened;
  if (!isInside.peek()) return opened;
  opened.onBack ??= () => true;
  void opened.result.then(() => {
    if (shown === opened && isInside.peek()) meetingManager.current.peek()?.leaveMeeting();
  });
  return opened;
}

/** Closes the pages of the meeting and those that led into it. A form that a call has interrupted stays open. */
function closeMeeting() {
  if (shown && !shown.signal.aborted) {
    navigation.popUntil(shown.name);
    shown.close();
  }
  if (!navigation.pages.peek().some(({ isForm }) => isForm)) navigation.popUntil('/bottomTabbar');
}

async function end({ why, message, timedOut }: Over) {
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

const isCutOff = computed(() => webSocketManager.isLost.value && isInside.value);

whileTrue(isCutOff, offerReconnection);

async function offerReconnection(abortSignal: AbortSignal) {
  const question = {
    title: '部分会议服务已断开',
    content: '点击“重连”，我们会尝试重新连接，连接成功后会恢复全部会议功能',
    confirm: '重连',
    cancel: '离开会议',
  };
  if ((await showAlert(question, abortSignal)) === false) meetingManager.current.value?.leaveMeeting();
  else webSocketManager.openSocket();
}
