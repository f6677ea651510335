import { computed } from '@preact/signals';
import { onAbort } from '../core/abortSignals';
import { failed } from '../core/result';
import type { Outcome } from '../media/OwnMedia';
import { waitFor } from '../media/waitFor';
import type { Meeting } from './Meeting';
import { outputName, speakerButton } from './rules/speaker';

/** Devices that the user has already allowed are on within this time. */
const STARTING_MS = 3000;
/** The user may have to allow a device first. */
const OPENING_TIMEOUT_MS = 30_000;

/** The user's microphone, camera and audio output. Applies the rules of the meeting. */
export class OwnDevices {
  readonly isOpenMic = computed(() => !this.#own.isMyAudioMuted.value);
  readonly isOpenCamera = computed(() => this.#own.cwebcam.value !== undefined);
  /** Whether the user wants the microphone on. It may still be starting. */
  readonly isMicWanted = computed(() => this.#own.wanted.mic.value);
  /** Whether the user wants the camera on. It may still be starting. */
  readonly isCameraWanted = computed(() => this.#own.wanted.webcam.value);

  readonly audioOutputType = computed(() => this.#devices.audioOutputType.value);
  /** The other outputs to which the user can switch. */
  readonly otherAudioOutputs = computed(() =>
    this.#devices.otherAudioOutputs.value.map((output) => ({ ...output, name: outputName(output) })),
  );
  /**
   * What the speaker button does: `switch` the loudspeaker on or off, let the user `choose` an output, or nothing with
   * a `headset`.
   */
  readonly speakerButton = computed(() =>
    speakerButton(this.audioOutputType.value, this.#devices.otherAudioOutputs.value),
  );

  constructor(private readonly meeting: Meeting) {}

  get #own() {
    return this.meeting.roomClient.engine.own;
  }

  get #devices() {
    return this.meeting.roomClient.engine.devices;
  }

  /**
   * Turns the microphone on or off. `isCompulsion` means that the host has asked for it, so the meeting's rule doesn't
   * apply.
   */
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

  async switchMyCamera(): Promise<Outcome> {
    return this.#devices.videoInputs.value.length > 1 ? this.#own.switchToNextCamera() : failed('操作失败');
  }

  switchSpeakerStatus = (on: boolean) => this.#devices.setLoudSpeakerStatus(on);

  /** Selects an output. For the system, earpiece and loudspeaker are one output, and a switch selects one of them. */
  async selectAudioOutput(deviceId: string) {
    const isBuiltIn = deviceId === 'earpiece' || deviceId === 'speaker';
    await this.#devices.setAudioDeviceByDeviceId(isBuiltIn ? 'speaker' : deviceId);
    if (isBuiltIn) await this.switchSpeakerStatus(deviceId === 'speaker');
  }

  /** Uses the audio output of the previous room again, and remembers that of this room. */
  async keepAudioOutput() {
    const { meetingSession, signal } = this.meeting;
    const { audioOutputType } = meetingSession;
    // the system itself goes on using a headset
    const isBuiltIn = audioOutputType === 'speaker' || audioOutputType === 'receiver';
    if (isBuiltIn) await this.switchSpeakerStatus(audioOutputType === 'speaker');
    if (signal.aborted) return;
    const stop = this.audioOutputType.subscribe((type) => {
      meetingSession.audioOutputType = type;
    });
    onAbort(signal, stop);
  }

  /**
   * Tells the user which devices are on after a join. Doesn't wait long for a device that the user still has to allow,
   * because others may already hear them. When it is on, too, the user gets a second notice.
   */
  async announceOpen() {
    const { signal, events } = this.meeting;
    const areReady = () =>
      this.isMicWanted.value === this.isOpenMic.value &&
      this.isCameraWanted.value === this.isOpenCamera.value;
    let announced = '';
    for (const timeout of [STARTING_MS, OPENING_TIMEOUT_MS]) {
      await waitFor(areReady, timeout, signal);
      const names = [this.isOpenMic.value && '麦克风', this.isOpenCamera.value && '摄像头'];
      const open = names.filter(Boolean).join('和');
      if (open && open !== announced && !signal.aborted)
        events.emit('notice', { text: `您已进入会议，${open}已开启`, hasSound: true });
      announced = open;
    }
  }

  /**
   * The host has muted the user. This also applies to a microphone that is starting, and to the next room. The host is
   * exempt.
   */
  onHostRequireMute() {
    if (this.#isHost) return;
    this.meeting.meetingSession.switcher.keepOff({ muteOnJoin: true });
    void this.controlMyMic(false);
  }

  onHostRequireOffVideo() {
    if (this.#isHost) return;
    this.meeting.meetingSession.switcher.keepOff({ videoOffOnJoin: true });
    void this.controlMyVideo(false);
  }

  onHostRequestOpenMic() {
    if (!this.isMicWanted.value && !this.#isHost) this.meeting.events.emit('HostRequest', 'mic');
  }

  onHostRequestOpenVideo() {
    if (!this.isCameraWanted.value && !this.#isHost) this.meeting.events.emit('HostRequest', 'camera');
  }

  get #isHost() {
    return this.meeting.selfMember.isHost;
  }

  #may(setting: 'is_allow_unmute_self' | 'is_allow_open_video_self') {
    return this.meeting.settings.value[setting] === 1 || this.meeting.selfMember.isLeading;
  }
}
