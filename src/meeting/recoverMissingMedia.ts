import { DeviceType } from '../api/records/member';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import type { Meeting } from './Meeting';
import type { Member } from './Member';

const log = logger('Meeting');

/** A stream that two checks in a row don't find is missing. One that has just been switched on arrives earlier. */
const CHECK_INTERVAL_MS = 10_000;
/**
 * After a longer outage, the client rejoins the media room anyway. Includes the time until it notices the outage, which is
 * a minute if only the signalling connection is dead.
 */
const MAX_OUTAGE_MS = 90_000;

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
  let reconnectedAt = 0;
  /**
   * Whether the offer or its response may have been lost in the outage. Otherwise, a missing stream is one that the member
   * doesn't send. Example: their application is in the background, and the list still says that the camera is on.
   */
  const mayBeLost = (consumer?: { createdAt: number }) =>
    !consumer || Math.abs(consumer.createdAt - reconnectedAt) < MAX_OUTAGE_MS;
  const findMissing = async () => {
    const expected = members.memberList.value.flatMap(expectedFrom).filter(({ value }) => mayBeLost(value));
    const hasStarted = await Promise.all(expected.map(({ value }) => value?.hasReceivedMedia()));
    return expected.filter((_, i) => !hasStarted[i]);
  };

  /** The client has reconnected without rejoining, so the SFU doesn't repeat its offers. */
  let mayHaveLostOffers = false;
  let missing: Awaited<ReturnType<typeof findMissing>> = [];
  /** Streams that a rejoin hasn't restored. Example: a member's client says that a missing camera is on. */
  let unavailable: typeof missing = [];
  const check = async () => {
    // old browsers need a second for the statistics of hundreds of streams
    if (!mayHaveLostOffers && !unavailable.length) return;
    const before = missing;
    missing = await findMissing();
    unavailable = unavailable.filter((stream) => missing.includes(stream));
    const isLost = missing.some((stream) => before.includes(stream) && !unavailable.includes(stream));
    if (!mayHaveLostOffers || !isLost || engine.connectionState.value !== 'connected') return;
    log.warning('audio or video of other members is missing, rejoining the media room');
    unavailable = missing;
    engine.rejoin();
  };
  clock.every(CHECK_INTERVAL_MS, check, signal);
  const onReconnected = ({ hasRejoined }: { hasRejoined: boolean }) => {
    mayHaveLostOffers = !hasRejoined;
    reconnectedAt = clock.elapsed();
    missing = [];
  };
  engine.events.on('reconnected', onReconnected, signal);
}
