import { clock } from '../../core/clock';
import type { Meeting } from '../Meeting';
import { catchUp } from '../reload';
import { webSocketManager } from './WebSocketManager';

/** The shortest interval. A random time is added, so that the members don't all send requests at once. */
const POLL_INTERVAL_MS = 20_000;

/**
 * Fetches missed push messages again and again, because any of them may get lost. If no message has arrived for some
 * time, the push connection may be dead, so it is replaced.
 */
export async function pollMissed(meeting: Meeting) {
  let lastMessageAt = clock.elapsed();
  const onMessages = () => {
    lastMessageAt = clock.elapsed();
  };
  webSocketManager.events.on('messages', onMessages, meeting.signal);
  while (await clock.sleep(POLL_INTERVAL_MS * (1 + Math.random()), meeting.signal)) {
    if (meeting.isConnecting) continue;
    if (clock.elapsed() - lastMessageAt >= POLL_INTERVAL_MS) webSocketManager.replaceSocket();
    await catchUp(meeting);
  }
}
