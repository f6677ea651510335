import { computed } from '@preact/signals';
import { httpGetAccInfo, loadProfile } from '../../api/account';
import { isObject } from '../../api/records/record';
import { keepSignedIn, updateSession } from '../../api/renewal';
import { onAbort, whileTrue } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { readJson } from '../../core/json';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { session, sessionExpired } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { followInvitations } from '../joining/invitations';

/** An invitation that was pushed before there was a home page. */
function openKeptInvitation() {
  const { notificationData } = userDefault;
  if (!notificationData.value) return;
  const kept = readJson(notificationData.value);
  notificationData.value = '';
  if (isObject(kept)) void navigation.open('/InvitedJoinMeeting', kept);
}

/** Also after it was lost for good. */
export const openPushChannel = () =>
  void import('../../meeting/push/WebSocketManager').then(
    ({ webSocketManager }) => webSocketManager.openSocket(),
    () => {}, // again when there is a network
  );

/** By then the home page has loaded what it shows. */
const PRELOAD_DELAY_MS = 1000;

/** Loads the code of the pages that the large buttons of the home page open. */
function preloadPages() {
  for (const name of ['/EnterMeeting', '/CreateMeeting', '/CreatOrderMeeting', '/HistoryHome'] as const)
    navigation.prepare(name);
}

/** Begins what lasts as long as somebody is signed in. Answers whether the sign-in still holds. */
export function startHome(abortSignal: AbortSignal): boolean {
  userDefault.isInBackground.value = false;
  const isOver = computed(
    () => session.isPushTokenExpired.value && navigation.current.value === '/bottomTabbar',
  );
  onAbort(
    abortSignal,
    whileTrue(isOver, () => void sessionExpired()),
  );
  if (isOver.value) return false;
  openKeptInvitation();
  // While its page loaded, a step back would refuse a call.
  navigation.prepare('/InvitedJoinMeeting');
  clock.after(PRELOAD_DELAY_MS, preloadPages, abortSignal);
  // Nothing is asked with a session that is to be renewed: the service may refuse that.
  void updateSession().then(() => {
    if (abortSignal.aborted) return;
    void httpGetAccInfo();
    void loadProfile();
    followInvitations(abortSignal);
    onAbort(abortSignal, whileTrue(isNetworkAvailable, openPushChannel));
    void keepSignedIn(abortSignal);
  });
  return true;
}
