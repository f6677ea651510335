import { clock } from '../../core/clock';
import { Attempts } from '../../core/lifetime';
import type { Meeting } from '../Meeting';
import { placeOf } from '../notHere';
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
      if ((await hasMissed(meeting)) && !silence.aborted) webSocketManager.renew();
    }
  };
  webSocketManager.events.on('messages', () => void listen(), meeting.signal);
  void listen();
}

async function hasMissed(meeting: Meeting): Promise<boolean> {
  const { name } = meeting.stage.value;
  if (webSocketManager.socketStatus.value !== 'connected' || name === 'connecting') return false;
  const isInside = name === 'inMeeting';
  const missed = isInside ? await meeting.inbox.missed() : 'refused';
  if (missed !== 'refused') return missed === 'messages';
  const place = await placeOf(meeting);
  return place !== undefined && place !== (isInside ? 'inside' : 'waiting');
}
