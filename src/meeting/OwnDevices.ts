import { computed } from '@preact/signals';
import { Role } from '../api/records/member';
import { failed } from '../core/result';
import type { Outcome } from '../media/OwnMedia';
import type { Meeting } from './Meeting';

/** The own microphone and camera, under the rules of the meeting. */
export class OwnDevices {
  readonly isOpenMic = computed(() => !this.#own.isMyAudioMuted.value);
  readonly isOpenCamera = computed(() => this.#own.cwebcam.value !== undefined);

  constructor(private readonly meeting: Meeting) {}

  get #own() {
    return this.meeting.roomClient.engine.own;
  }

  /** `isCompulsion`: the host has asked for it, so the meeting's rule does not matter. */
  async controlMyMic(open: boolean, isCompulsion = false): Promise<Outcome> {
    if (!open) return this.#own.muteMyAudio();
    if (isCompulsion || this.#may('is_allow_unmute_self')) return this.#own.unmuteMyAudio();
    return failed('当前会议不允许解除静音');
  }

  async controlMyVideo(open: boolean, isCompulsion = false): Promise<Outcome> {
    if (!open) return this.#own.muteMyVideo();
    if (isCompulsion || this.#may('is_allow_open_video_self')) return this.#own.unmuteMyVideo();
    return failed('当前会议不允许打开摄像头');
  }

  /** The host mutes, also what is only just being opened. Nobody mutes the host. */
  onHostRequireMute() {
    if (!this.#isHost) void this.controlMyMic(false);
  }

  onHostRequireOffVideo() {
    if (!this.#isHost) void this.controlMyVideo(false);
  }

  onHostRequestOpenMic() {
    if (!this.isOpenMic.value && !this.#isHost) this.meeting.events.emit('HostRequest', 'mic');
  }

  onHostRequestOpenVideo() {
    if (!this.isOpenCamera.value && !this.#isHost) this.meeting.events.emit('HostRequest', 'camera');
  }

  get #isHost() {
    return this.meeting.selfMember.role === Role.host;
  }

  #may(setting: 'is_allow_unmute_self' | 'is_allow_open_video_self') {
    return this.meeting.settings.value[setting] === 1 || this.meeting.selfMember.role !== Role.attendee;
  }
}
