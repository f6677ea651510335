import { computed, effect, untracked } from '@preact/signals';
import { failureText, type HttpErrorModel, isNetworkError, SESSION_EXPIRED } from '../../api/failures';
import { httpGetMeetingInfo } from '../../api/meeting';
import { mayJoin } from '../../api/records/entry';
import type { CreateMeetModel } from '../../api/records/meeting';
import { AppConfig } from '../../core/AppConfig';
import { Attempts, abortWhen, onAbort, unlessAborted } from '../../core/abortSignals';
import { EventBus } from '../../core/EventBus';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import { type Invitation, invitation, readInvitation } from '../../core/invitation';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { readClipboard, saveClipboardContent } from '../../platform/clipboard';
import { showAlert } from '../../ui/overlays/alerts';
import { showBeJoinAlert, whileShown } from './beJoinAlert';
import { showFailureWithCode } from './enterMeeting';
import { showInvitePage } from './InvitePage';
import { joinQuietly } from './waysToJoin';

/** The invitation in a copied text: the last line that begins with the service's meeting link. */
export function copiedInvitation(text: string): Invitation | undefined {
  const { origin, hostname, protocol } = new URL(AppConfig.web || location.origin);
  const links = [`${origin}/webmeeting/`, `${protocol}//${hostname}:9990/webmeeting/`];
  const [line] = text
    .split(/\r?\n/)
    .filter((line) => links.some((link) => line.startsWith(link)))
    .slice(-1);
  return line ? readInvitation(line.split('uuid=').pop() ?? '') : undefined;
}

/** The latest invitation, with what it shows, takes the place of the one before. */
const latest = new Attempts();

/** Nothing lies over a call that waits for its answer, and nothing over a meeting that begins. */
const isBusy = computed(() => ['/InvitedJoinMeeting', '/MeetingConnecting'].some(navigation.has));
const isQuiet = computed(() => !isBusy.value);
const untilQuiet = (abortSignal: AbortSignal) =>
  new Promise<void>((done) => onAbort(abortWhen(isQuiet, abortSignal), done));

/** Shows something as long as it is quiet, and again after a call that was refused. */
async function show<T>(draw: (abortSignal: AbortSignal) => Promise<T>): Promise<T | undefined> {
  const wanted = latest.next();
  while (!wanted.aborted && !session.meetingToken) {
    const abortSignal = abortWhen(isBusy, wanted);
    const answer = await whileShown(draw(abortSignal));
    if (answer || !abortSignal.aborted) return answer;
    await untilQuiet(wanted);
  }
  return undefined;
}

/** Shows what an invitation leads to. Answers whether the service knew, and whether there was something to show. */
async function inviteJoinMeetAlert({ confid, password }: Invitation, abortSignal: AbortSignal) {
  const found = await unlessAborted(abortSignal, httpGetMeetingInfo(confid));
  if (found) await untilQuiet(abortSignal);
  if (!found || abortSignal.aborted) return undefined;
  if (!found.ok && (isNetworkError(found.error) || found.error === SESSION_EXPIRED))
    return { error: found.error };
  const isOwn = found.ok && found.value.creator === userDefault.userid.value;
  if (isOwn || session.meetingToken) return { isShown: false };
  if (!found.ok) void sayThatItEnded(found.error);
  else if (mayJoin(found.value)) void offer(found.value, password, abortSignal);
  else void show((shown) => showBeJoinAlert(found.value, shown));
  return { isShown: true };
}

async function sayThatItEnded(error: HttpErrorModel) {
  if (userDefault.isShowInviteAlert.value) return;
  const title = `会议不存在或已结束,${failureText(error)}`;
  await show((abortSignal) => showAlert({ title, confirm: '确定' }, abortSignal));
}

async function offer(meeting: CreateMeetModel, password: string, abortSignal: AbortSignal) {
  if (await show((shown) => showInvitePage(meeting, shown)))
    await joinQuietly(meeting.confid, password, abortSignal);
}

/**
 * A link waits until the service has said what became of its meeting. One that brings the application back to the front
 * is asked about once.
 */
const answerLink = ignoreWhileBusy(async (link: Invitation, abortSignal: AbortSignal) => {
  const answer = await inviteJoinMeetAlert(link, abortSignal);
  if (answer?.error) showFailureWithCode(answer.error);
  else if (answer && invitation.value === link) invitation.value = undefined;
});

const reads = new Attempts();

/** A copied invitation is taken off the clipboard once it was shown; anything else stays there. */
async function clipboardhandle(abortSignal: AbortSignal) {
  if (session.meetingToken) return;
  const text = await unlessAborted(reads.next(), readClipboard());
  const copied = text && copiedInvitation(text);
  if (!copied) return;
  const answer = await inviteJoinMeetAlert(copied, abortSignal);
  if (answer?.isShown && (await readClipboard()) === text) await saveClipboardContent('');
}

/** Takes invitations by link and from the clipboard, as long as somebody is signed in. */
export function followInvitations(abortSignal: AbortSignal) {
  const answer = () => {
    const link = invitation.value;
    if (link && isNetworkAvailable.value) untracked(() => void answerLink(link, abortSignal));
  };
  const look = () => {
    if (!invitation.value) void clipboardhandle(abortSignal);
  };
  onAbort(abortSignal, () => latest.end());
  onAbort(abortSignal, effect(answer));
  look();
  EventBus.on(
    'resumed',
    () => {
      answer();
      look();
    },
    abortSignal,
  );
}
