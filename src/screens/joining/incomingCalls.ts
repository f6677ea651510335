import { onAbort, unlessAborted } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { isInMeeting } from '../../core/isInMeeting';
import { navigation } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { answerCall } from './answerCall';
import { loadManager } from './enterMeeting';
import type { PushedInvitation } from './routes';

/** After a call has disappeared, the next one waits for this time. Meanwhile, the user can mute or leave their meeting. */
const PAUSE_MS = 3000;
/**
 * An accepted call holds up the next one for this time at most. Example: the client asks for the password of the meeting, but
 * the user has left the device.
 */
const MAX_JOIN_MS = 120_000;

/** The latest call that waits until it can be shown. Earlier ones are dropped. */
let next: PushedInvitation | undefined;
/** How many pauses and joins are running. The next call waits until all of them have ended. */
let runningDelays = 0;

const shownCalls = () => navigation.pages.peek().filter(({ options }) => options.isCall);

/** Whether the user is already in this meeting. They may have joined by a link while the call was on its way. */
async function isInside({ confid }: PushedInvitation): Promise<boolean> {
  if (!isInMeeting.value) return false;
  const { meetingManager } = await loadManager();
  return meetingManager.current.peek()?.joinReply.conf?.confid === confid;
}

/** Shows a call instead of the previous one, at once or when that is possible. */
export async function showCall(call: PushedInvitation) {
  if (await isInside(call)) return;
  next = call;
  showNext();
}

function showNext() {
  if (!next || runningDelays) return;
  const call = next;
  next = undefined;
  if (!userDefault.loginState.value) return;
  const previous = shownCalls();
  const { signal } = navigation.push('/InvitedJoinMeeting', call);
  onAbort(signal, () => void delayNextUntil(clock.sleep(clock.pause(PAUSE_MS))));
  for (const page of previous) page.close();
}

async function delayNextUntil(ended: Promise<unknown>) {
  runningDelays++;
  try {
    await ended;
  } finally {
    runningDelays--;
    showNext();
  }
}

/** Joins the meeting of a call. If that succeeds, all calls to this meeting disappear. */
export function acceptCall(call: PushedInvitation, abortSignal: AbortSignal): Promise<void> {
  const isAnswered = (other: unknown) => (other as PushedInvitation | undefined)?.confid === call.confid;
  const accept = async () => {
    if (!(await answerCall(call, abortSignal))) return;
    if (isAnswered(next)) next = undefined;
    for (const page of shownCalls()) if (isAnswered(page.args)) page.close();
  };
  // a request doesn't return if the session ends meanwhile
  return delayNextUntil(Promise.race([unlessAborted(abortSignal, accept()), clock.sleep(MAX_JOIN_MS)]));
}
