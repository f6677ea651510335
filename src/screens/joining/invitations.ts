import { computed, effect, untracked } from '@preact/signals';
import { failureText, type HttpErrorModel, isNetworkError, SESSION_EXPIRED } from '../../api/failures';
import { httpGetMeetingInfo } from '../../api/meeting';
import { mayJoin } from '../../api/records/entry';
import type { CreateMeetModel } from '../../api/records/meeting';
import { AppConfig } from '../../core/AppConfig';
import { Attempts, abortWhen, onAbort, unlessAborted } from '../../core/abortSignals';
import { EventBus } from '../../core/EventBus';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import { findInvitation, forgetInvitation, type Invitation, invitation } from '../../core/invitation';
import { isInMeeting } from '../../core/isInMeeting';
import { getMeetingHistory } from '../../core/localLists';
import { formatMeetingNumber } from '../../core/meetingNumber';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { userDefault } from '../../core/UserDefault';
import { isOwnCopy, readClipboard, saveClipboardContent } from '../../platform/clipboard';
import { showAlert } from '../../ui/overlays/alerts';
import { markAsShown, showBeJoinAlert } from './beJoinAlert';
import { showFailureWithCode } from './enterMeeting';
import { showInvitePage } from './InvitePage';
import { joinMuted } from './waysToJoin';

/** Finds an invitation in a copied text: the last line that begins with a meeting URL of the service. */
export function copiedInvitation(text: string): Invitation | undefined {
  const { origin, hostname, protocol } = new URL(AppConfig.web || location.origin);
  const links = [`${origin}/webmeeting/`, `${protocol}//${hostname}:9990/webmeeting/`];
  const [line] = text
    .split(/\r?\n/)
    .filter((line) => links.some((link) => line.startsWith(link)))
    .slice(-1);
  return line ? findInvitation(line) : undefined;
}

/** A new invitation closes the alerts of the previous one. */
const attempts = new Attempts();

/** No invitation is shown during a call or while the user joins a meeting. */
const isBusy = computed(() => ['/InvitedJoinMeeting', '/MeetingConnecting'].some(navigation.has));
const isIdle = computed(() => !isBusy.value);
const untilIdle = (abortSignal: AbortSignal) =>
  new Promise<void>((done) => onAbort(abortWhen(isIdle, abortSignal), done));

/** Opens an alert. A call closes it, and it opens again after the call was declined. */
async function showExceptDuringCalls<T>(
  open: (abortSignal: AbortSignal) => Promise<T>,
): Promise<T | undefined> {
  const attempt = attempts.next();
  while (!attempt.aborted && !isInMeeting.value) {
    const abortSignal = abortWhen(isBusy, attempt);
    const result = await markAsShown(open(abortSignal));
    if (result || !abortSignal.aborted) return result;
    await untilIdle(attempt);
  }
  return undefined;
}

/**
 * Loads the meeting of an invitation and shows the invitation, or why the user can't join. Returns an error if there
 * was no response, and otherwise whether something was shown.
 */
async function inviteJoinMeetAlert({ confid, password }: Invitation, abortSignal: AbortSignal) {
  const link = invitation.value;
  const found = await unlessAborted(abortSignal, httpGetMeetingInfo(confid));
  if (found) await untilIdle(abortSignal);
  // the user may have opened another link meanwhile
  if (!found || abortSignal.aborted || invitation.value !== link) return undefined;
  if (!found.ok && (isNetworkError(found.error) || found.error === SESSION_EXPIRED))
    return { error: found.error };
  const isOwn = found.ok && found.value.creator === userDefault.userid.value;
  if (isOwn || isInMeeting.value) return { isShown: false };
  if (!found.ok) void showThatItEnded(found.error);
  else if (mayJoin(found.value)) void showInvitation(found.value, password, abortSignal);
  else void showExceptDuringCalls((shown) => showBeJoinAlert(found.value, shown));
  return { isShown: true };
}

async function showThatItEnded(error: HttpErrorModel) {
  if (userDefault.isShowInviteAlert.value) return;
  const title = `会议不存在或已结束,${failureText(error)}`;
  await showExceptDuringCalls((abortSignal) => showAlert({ title, confirm: '确定' }, abortSignal));
}

async function showInvitation(meeting: CreateMeetModel, password: string, abortSignal: AbortSignal) {
  if (await showExceptDuringCalls((shown) => showInvitePage(meeting, shown)))
    await joinMuted(meeting.confid, password, abortSignal);
}

/**
 * Handles a link that the user has opened. The link is kept until the service responds. If opening it also brings the
 * application to the front, it is still handled only once.
 */
const handleLink = ignoreWhileBusy(async (link: Invitation, abortSignal: AbortSignal) => {
  const result = await inviteJoinMeetAlert(link, abortSignal);
  if (result?.error) showFailureWithCode(result.error);
  else if (result) forgetInvitation();
});

const isLastJoined = ({ confid }: Invitation) =>
  getMeetingHistory()[0]?.meetingid === formatMeetingNumber(confid);

const clipboardReads = new Attempts();

/** Handles a copied invitation, and removes it from the clipboard after it was shown. */
async function clipboardhandle(abortSignal: AbortSignal) {
  if (isInMeeting.value) return;
  const text = await unlessAborted(clipboardReads.next(), readClipboard());
  const copied = text && !isOwnCopy(text) && copiedInvitation(text);
  if (!copied) return;
  const result = await inviteJoinMeetAlert(copied, abortSignal);
  if (result?.isShown && (await readClipboard()) === text) await saveClipboardContent('');
}

/** Handles invitations from links and from the clipboard while the user is signed in. */
export function handleInvitations(abortSignal: AbortSignal) {
  // a link that the user opens during a meeting is shown after it, unless it leads to the same meeting
  const checkLink = () => {
    const link = invitation.value;
    if (!link) return;
    if (!isInMeeting.value) {
      if (isNetworkAvailable.value) untracked(() => void handleLink(link, abortSignal));
    } else if (untracked(() => isLastJoined(link))) forgetInvitation();
  };
  const checkClipboard = () => {
    if (!invitation.value) void clipboardhandle(abortSignal);
  };
  onAbort(abortSignal, () => attempts.end());
  onAbort(abortSignal, effect(checkLink));
  checkClipboard();
  EventBus.on(
    'resumed',
    () => {
      checkLink();
      checkClipboard();
    },
    abortSignal,
  );
}
