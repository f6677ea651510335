import { DeviceType } from '../api/records/member';
import { Attempts, onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import type { Meeting } from './Meeting';

/** How long member records and media may take to recover after a reconnect. */
const RECOVERY_MS = 10_000;
/** A member who has just unmuted is audible after this time. */
const UNMUTE_MS = 3000;

/**
 * Rejoins the media room if a member can't be heard after an outage. Example: a member unmutes for the first time while
 * this client is disconnected, and the SFU doesn't offer their audio again.
 */
export function recoverMissingAudio(meeting: Meeting) {
  const { members, roomClient, signal } = meeting;
  const { connectionState, events } = roomClient.engine;
  const checks = new Attempts(signal);
  /** Members who couldn't be heard before the outage either, for another reason. */
  let silentBefore: readonly string[] = [];
  /** A member who isn't in the media room yet is still joining. */
  const isSilent = (id: string, isAfterOutage: boolean) => {
    const { present, audioConsumer } = roomClient.getMember(id);
    const track = audioConsumer.value?.track;
    // the SFU sends nothing if the response to its offer was lost, and the track then stays muted
    return present.value && (!track || (isAfterOutage && track.muted));
  };
  const silentMembers = (isAfterOutage = true) =>
    members.memberList.value
      .filter((one) => one.isMicOpen && !one.isSelf && one.mem_device_type === DeviceType.application)
      .map(({ memid }) => memid)
      .filter((id) => isSilent(id, isAfterOutage) && !silentBefore.includes(id));

  const check = async (abortSignal: AbortSignal) => {
    if (!(await clock.sleep(RECOVERY_MS, abortSignal))) return;
    const suspects = silentMembers();
    if (!(await clock.sleep(UNMUTE_MS, abortSignal))) return;
    const isAudioMissing = silentMembers().some((id) => suspects.includes(id));
    silentBefore = [];
    if (isAudioMissing) roomClient.engine.rejoin();
  };
  const stop = connectionState.subscribe((state) => {
    if (state !== 'reconnecting') return;
    checks.end();
    silentBefore = [...silentBefore, ...silentMembers(false)];
  });
  onAbort(signal, stop);
  events.on('reconnected', () => void check(checks.next()), signal);
}
