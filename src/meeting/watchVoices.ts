import { DeviceType } from '../api/records/member';
import { clock } from '../core/clock';
import { Attempts, atEnd } from '../core/lifetime';
import type { Meeting } from './Meeting';

/** After a reconnection the records and the media have so long to come back. */
const RETURN_TIME = 10_000;
/** Who has only just switched on is heard by then. */
const PATIENCE = 3000;

/**
 * An SFU need not repeat what it offered while the line was cut: whoever opened their microphone for the first time then
 * would stay silent here for good. If somebody does, the media room is entered anew.
 */
export function watchVoices(meeting: Meeting) {
  const { members, roomClient, signal } = meeting;
  const { connectionState, events } = roomClient.engine;
  const returns = new Attempts(signal);
  /** Who wasn't heard already when the line was cut: that has another reason. */
  let before: readonly string[] = [];
  /** Whom the SFU doesn't have is on the way, and nobody hears them. */
  const isUnheard = (id: string) => {
    const { present, audioConsumer } = roomClient.getMember(id);
    return present.value && !audioConsumer.value;
  };
  const unheard = () =>
    members.memberList.value
      .filter((one) => one.isMicOpen && !one.isSelf && one.mem_device_type === DeviceType.application)
      .map(({ memid }) => memid)
      .filter((id) => isUnheard(id) && !before.includes(id));

  const look = async (meanwhile: AbortSignal) => {
    if (!(await clock.sleep(RETURN_TIME, meanwhile))) return;
    const suspects = unheard();
    if (!(await clock.sleep(PATIENCE, meanwhile))) return;
    const isSomebodyLost = unheard().some((id) => suspects.includes(id));
    before = [];
    if (isSomebodyLost) roomClient.engine.enterAgain();
  };
  const stop = connectionState.subscribe((state) => {
    if (state !== 'reconnecting') return;
    returns.end();
    before = [...before, ...unheard()];
  });
  atEnd(signal, stop);
  events.on('reconnected', () => void look(returns.next()), signal);
}
