import { DeviceType } from '../api/records/member';
import { Attempts } from '../core/abortSignals';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import type { Meeting } from './Meeting';
import type { Member } from './Member';

const log = logger('Meeting');

/** How long member records and media may take to recover after a reconnect. */
const RECOVERY_MS = 10_000;
/** Audio and video that a member has just switched on arrive within this time. */
const START_MS = 3000;

/**
 * Rejoins the media room if audio, a camera or a share is missing after an outage. The SFU offers each stream once, and
 * sends it after the client's response. If one of these messages is lost, the stream never arrives. Example: a member
 * unmutes for the first time while this client is disconnected.
 */
export function recoverMissingMedia({ members, share, roomClient, signal }: Meeting) {
  const { engine, cameraViews, shareViews } = roomClient;

  /** Returns where the client keeps the streams that should arrive from a member now. */
  const expectedFrom = (member: Member) => {
    const { memid, isMicOpen } = member;
    const { present, audioConsumer, videoConsumer, screenConsumer } = roomClient.getMember(memid);
    // a member who isn't in the media room yet is still joining
    if (member.isSelf || member.mem_device_type !== DeviceType.application || !present.value) return [];
    const isCameraShown = member.isCameraOpen && cameraViews.shown.value.has(memid);
    const isShareShown = member === share.sharePeer.value && shareViews.shown.value.has(memid);
    return [
      ...(isMicOpen ? [audioConsumer] : []),
      ...(isCameraShown ? [videoConsumer] : []),
      ...(isShareShown ? [screenConsumer] : []),
    ];
  };
  const findMissing = async () => {
    const expected = members.memberList.value.flatMap(expectedFrom);
    const hasStarted = await Promise.all(expected.map(({ value }) => value?.hasReceivedMedia()));
    return expected.filter((_, i) => !hasStarted[i]);
  };

  /** Streams that were missing after a join as well. Example: a member's client says that a missing camera is on. */
  let unavailable: Awaited<ReturnType<typeof findMissing>> = [];
  const check = async (hasJoined: boolean, abortSignal: AbortSignal) => {
    if (!(await clock.sleep(RECOVERY_MS, abortSignal))) return;
    const suspects = await findMissing();
    if (!(await clock.sleep(START_MS, abortSignal))) return;
    const missing = (await findMissing()).filter((stream) => suspects.includes(stream));
    if (abortSignal.aborted || engine.connectionState.value !== 'connected') return;
    if (hasJoined) {
      unavailable = missing;
    } else if (missing.some((stream) => !unavailable.includes(stream))) {
      log.warning('audio or video of other members is missing, rejoining the media room');
      engine.rejoin();
    }
  };
  const checks = new Attempts(signal);
  void check(true, checks.next());
  engine.events.on('reconnected', ({ hasRejoined }) => void check(hasRejoined, checks.next()), signal);
}
