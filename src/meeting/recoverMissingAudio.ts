import { DeviceType } from '../api/records/member';
import { Attempts, onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import type { Meeting } from './Meeting';

/** After a reconnection the records and the media have so long to come back. */
const RECOVERY_MS = 10_000;
/** Who has only just switched on is heard by then. */
const CONFIRM_AFTER_MS = 3000;

/**
 * An SFU need not repeat what it offered while the line was cut: whoever opened their microphone for the first time then
 * would stay silent here for good. If somebody does, the media room is entered anew.
 */
export function recoverMissingAudio(meeting: Meeting) {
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
    if (!(await clock.sleep(RECOVERY_MS, meanwhile))) return;
    const suspects = unheard();
    if (!(await clock.sleep(CONFIRM_AFTER_MS, meanwhile))) return;
    const isSomebodyLost = unheard().some((id) => suspects.includes(id));
    before = [];
    if (isSomebodyLost) roomClient.engine.rejoin();
  };
  const stop = connectionState.subscribe((state) => {
    if (state !== 'reconnecting') return;
    returns.end();
    before = [...before, ...unheard()];
  });
  onAbort(signal, stop);
  events.on('reconnected', () => void look(returns.next()), signal);
}
