import { computed } from '@preact/signals';
import { httpGetAccInfo } from '../../api/account';
import { isObject } from '../../api/records/record';
import { keepSignedIn, updateSession } from '../../api/renewal';
import { onAbort, whileTrue } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { readJson } from '../../core/json';
import { loadWithRetry } from '../../core/loadWithRetry';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { session, sessionExpired } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { handleInvitations } from '../joining/invitations';

/** Shows a call that the host app has passed before the home page was open. */
function openPendingCall() {
  const { notificationData } = userDefault;
  if (!notificationData.value) return;
  const call = readJson(notificationData.value);
  notificationData.value = '';
  if (!isObject(call)) return;
  void loadWithRetry(() => import('../joining/incomingCalls')).then(({ showCall }) => showCall(call));
}

/** Opens the push channel if it isn't open. */
export const openPushChannel = () =>
  void import('../../meeting/push/WebSocketManager').then(
    ({ webSocketManager }) => webSocketManager.openSocket(),
    () => {}, // tried again when the network returns
  );

/** After this time, the home page has usually loaded its lists. */
const PRELOAD_DELAY_MS = 1000;

/** Loads the code of the pages that the large buttons of the home page open. */
function preloadPages() {
  for (const name of ['/EnterMeeting', '/CreateMeeting', '/CreatOrderMeeting', '/HistoryHome'] as const)
    navigation.prepare(name);
}

/** Starts everything that runs while the user is signed in. Returns false if the sign-in has expired. */
export function startHome(abortSignal: AbortSignal): boolean {
  userDefault.isInBackground.value = false;
  const isExpired = computed(
    () => session.isPushTokenExpired.value && navigation.current.value === '/bottomTabbar',
  );
  onAbort(
    abortSignal,
    whileTrue(isExpired, () => void sessionExpired()),
  );
  if (isExpired.value) return false;
  openPendingCall();
  // Otherwise, pressing Back while the page loads would decline the call.
  navigation.prepare('/InvitedJoinMeeting');
  clock.after(PRELOAD_DELAY_MS, preloadPages, abortSignal);
  // The service may reject requests with an expired token.
  void updateSession().then(() => {
    if (abortSignal.aborted) return;
    void httpGetAccInfo();
    handleInvitations(abortSignal);
    onAbort(abortSignal, whileTrue(isNetworkAvailable, openPushChannel));
    void keepSignedIn(abortSignal);
  });
  return true;
}
