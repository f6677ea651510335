import { clock } from '../../core/clock';
import { Attempts } from '../../core/lifetime';
import type { Meeting } from '../Meeting';
import { isStillHere } from '../whereabouts';
import { webSocketManager } from './WebSocketManager';

const SILENCE = 30_000;

/**
 * A push connection can die without a word: a browser can't ping, and nobody answers on it. After each silence the
 * service is asked whether something was to be heard; if so, a new connection takes the place of the dead one.
 */
export function watchSilence(meeting: Meeting) {
  const silences = new Attempts(meeting.signal);
  const listen = async () => {
    const silence = silences.next();
    while (await clock.sleep(SILENCE, silence)) {
      const isListening = webSocketManager.socketStatus.value === 'connected';
      // nothing but the push channel, or the answer to this, lets in those who wait
      if (meeting.isComing || !(isListening || meeting.isAtTheDoor)) continue;
      const missed = meeting.isAtTheDoor ? 'refused' : await meeting.inbox.missed();
      const isDead = missed === 'refused' ? !(await isStillHere(meeting)) : missed && !silence.aborted;
      if (isDead) webSocketManager.renew();
    }
  };
  webSocketManager.events.on('messages', () => void listen(), meeting.signal);
  void listen();
}
