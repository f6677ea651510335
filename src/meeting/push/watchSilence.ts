import { clock } from '../../core/clock';
import { Attempts } from '../../core/lifetime';
import type { Meeting } from '../Meeting';
import { keepUp } from '../reload';
import { webSocketManager } from './WebSocketManager';

/** Or up to twice as long: the latest push has reached everybody at one time. */
const SILENCE = 20_000;

/**
 * A push line can die without a word. After each silence a new one takes its place, and the service is asked whether
 * something was to be heard.
 */
export function watchSilence(meeting: Meeting) {
  const silences = new Attempts(meeting.signal);
  const listen = async () => {
    const silence = silences.next();
    while (await clock.sleep(SILENCE * (1 + Math.random()), silence)) {
      if (meeting.isComing) continue;
      webSocketManager.refresh();
      await keepUp(meeting);
    }
  };
  webSocketManager.events.on('messages', () => void listen(), meeting.signal);
  void listen();
}
