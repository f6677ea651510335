import { clock } from '../../core/clock';
import type { Meeting } from '../Meeting';
import { catchUp } from '../reload';
import { webSocketManager } from './WebSocketManager';

/** Or up to twice as long: not all ask at one time. */
const POLL_INTERVAL_MS = 20_000;

/**
 * Any push may get lost, also while others arrive: the service is asked again and again what was missed. A line can die
 * without a word: a new one takes the place of one that is silent.
 */
export async function pollMissed(meeting: Meeting) {
  let heardAt = clock.elapsed();
  const heard = () => {
    heardAt = clock.elapsed();
  };
  webSocketManager.events.on('messages', heard, meeting.signal);
  while (await clock.sleep(POLL_INTERVAL_MS * (1 + Math.random()), meeting.signal)) {
    if (meeting.isConnecting) continue;
    if (clock.elapsed() - heardAt >= POLL_INTERVAL_MS) webSocketManager.replaceSocket();
    await catchUp(meeting);
  }
}
