import { clock } from '../core/clock';
import { catchUp } from './catchUp';
import type { Meeting } from './Meeting';
import { placeOf } from './notHere';

/** A media room that was opened anew after the SFU had closed it, and is closed again sooner, is given up. */
const STEADY = 60_000;
/** The SFU may be quicker than the push channel to say that a meeting is over, or that somebody was removed. */
const LAST_WORD = 3000;

/** The SFU has closed the media room on a line that held. */
export function isSentAway({ roomClient }: Meeting): boolean {
  const { isReleased, connectionState } = roomClient.engine;
  return isReleased && connectionState.value === 'connected';
}

/** The SFU has closed the media room, for everybody or for this person alone. */
export async function released(meeting: Meeting) {
  const isGivenUp = meeting.way.sinceReturn < STEADY;
  if (isSentAway(meeting) && !(await clock.sleep(LAST_WORD, meeting.signal))) return;
  meeting.inbox.run(async () => {
    if (!(await catchUp(meeting))) return;
    if (isGivenUp) meeting.lost();
    else meeting.enterAgain();
  });
}

/** The SFU does not let the person in: perhaps the meeting has just ended. */
export async function notJoined(meeting: Meeting) {
  if (meeting.way.goElsewhere('')) return;
  const place = await Promise.race([placeOf(meeting), clock.sleep(LAST_WORD, meeting.signal)]);
  if (place === 'over') meeting.ended();
  else if (Number.isFinite(meeting.way.sinceReturn)) meeting.lost();
  else meeting.leaveMeeting('会议断开连接,000003');
}
