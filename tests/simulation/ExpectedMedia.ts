import type { PushMessage } from '../../service/Store';

export const media = ['mic', 'camera', 'screen'] as const;
export type Media = (typeof media)[number];

/**
 * Which devices of a user should be on, by what the user and the host have done. Times are in milliseconds, -1 is
 * never.
 */
export class ExpectedMedia {
  /** What the user has switched on, and neither the user nor the host has switched off since. */
  readonly wanted = new Set<Media>();
  /** When the user last switched their devices on. */
  readonly turnedOnAt = { mic: 0, camera: 0 };
  /** When the host last muted this member. */
  mutedAt = -1;
  /** When the host last muted all members. */
  allMutedAt = -1;
  /** When the host last switched the member's camera off. */
  cameraEndedAt = -1;
  /** The last value of the setting that the service has sent. */
  isMuteAll?: number;

  join(devicesOn: readonly Media[], now: number) {
    this.wanted.clear();
    for (const device of devicesOn) this.wanted.add(device);
    Object.assign(this.turnedOnAt, { mic: now, camera: now });
  }

  turnOn(what: 'mic' | 'camera', now: number) {
    this.wanted.add(what);
    this.turnedOnAt[what] = now;
  }

  /**
   * Notes that the service has pushed settings of the room. If `areComplete`, these are all settings and not only the
   * changed ones, so "mute all" may be the same as before.
   */
  settingsPushed({ payload }: PushMessage, isHost: boolean, areComplete: boolean, now: number) {
    const { settings } = payload as { settings?: { is_mute_all?: number } };
    if (settings?.is_mute_all === undefined) return;
    const hasChanged = !areComplete || settings.is_mute_all !== this.isMuteAll;
    this.isMuteAll = settings.is_mute_all;
    if (hasChanged && !isHost) this.allMutedAt = now;
  }

  /** Notes a push message to this user. */
  pushed(event: string, isHost: boolean, isJoining: boolean, now: number) {
    if (event === 'require.off_video') {
      this.cameraEndedAt = now;
      this.wanted.delete('camera');
    }
    // hosts can't be muted, and whether a new host is muted depends on the push messages that arrived before
    if (isHost && Math.max(this.mutedAt, this.allMutedAt) >= 0) {
      this.wanted.delete('mic');
      this.mutedAt = this.allMutedAt = -1;
    }
    if (event === 'require.mute' && !isHost && !isJoining) this.mutedAt = now;
  }
}
