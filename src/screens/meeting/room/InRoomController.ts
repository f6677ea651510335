import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { durationTransform } from '../../../core/durations';
import { userDefault } from '../../../core/UserDefault';
import type { Outcome } from '../../../media/OwnMedia';
import { ShareType } from '../../../media/protocol';
import type { Meeting } from '../../../meeting/Meeting';
import { blockCapture } from '../../../platform/captureBlocking';
import { showActionSheet } from '../../../ui/overlays/actionSheet';
import { showNotice } from '../../../ui/overlays/notice';
import { trackReceivers } from '../chat/trackReceivers';
import { SpeakingCountDown } from '../countDown/SpeakingCountDown';
import { GalleryPages } from '../gallery/GalleryPages';
import { seenValue } from '../seenValue';
import { NoticeCards } from './cards/NoticeCards';

const MIN_CLICK_INTERVAL_MS = 600;

const showIfFailed = (outcome: Outcome) => outcome.ok || void showNotice(outcome.error, 'fail');

/** The state of the room's page that isn't part of the meeting. It lives as long as the page. */
export class InRoomController {
  readonly #openedAt = clock.elapsed();
  /** Seconds since the room was opened. */
  readonly #second = signal(0);
  #lastClickTime = Number.NEGATIVE_INFINITY;
  /** The `shareNumber` of the share that the user has left. */
  readonly #leftShareNumber = signal(0);

  readonly toolBarsShown = signal(true);
  readonly smallViewPosition = signal({ x: 1, y: 1 });
  readonly gallery: GalleryPages;
  readonly cards: NoticeCards;
  readonly countDown = new SpeakingCountDown(this.#second);
  readonly pressMic: () => void;
  readonly pressCamera: () => void;

  /** The time since the user has joined, or since the meeting was started. */
  readonly timeText = computed(() => {
    const { create_time } = this.meeting.meetingInfo.value;
    const since = userDefault.showJoinMeetTime.value ? undefined : create_time;
    const seconds = this.#second.value;
    return durationTransform(since === undefined ? seconds : clock.now() / 1000 - since);
  });
  readonly isOddSecond = computed(() => this.#second.value % 2 === 1);
  readonly selfIsHost = computed(() => this.meeting.selfMember.isHost);
  readonly showLockTag = computed(() => this.selfIsHost.value && this.meeting.settings.value.is_lock === 1);
  /** The other member whose share is shown. `undefined` if the user has left that share. */
  readonly sharePeer = computed(() => {
    const peer = this.meeting.share.sharePeer.value;
    return peer?.shareNumber === this.#leftShareNumber.value ? undefined : peer;
  });
  /** The video element that shows the share of `sharePeer`, once it plays. */
  readonly shareVideo = signal<HTMLVideoElement | undefined>(undefined);
  /** Whether the user may draw on the share of `sharePeer`. */
  readonly annotationAllowed = computed(() => {
    const { share_type, is_allow_whiteboard_change } = this.sharePeer.value ?? {};
    return share_type === ShareType.images && is_allow_whiteboard_change === 1;
  });

  constructor(
    readonly meeting: Meeting,
    readonly abortSignal: AbortSignal,
  ) {
    this.gallery = new GalleryPages(meeting.members, abortSignal);
    this.cards = new NoticeCards(meeting, this.#second, abortSignal);
    trackReceivers(meeting, abortSignal);
    this.#tick();
    this.pressMic = this.#switchFor(meeting.own.isMicWanted, this.changeMic);
    this.pressCamera = this.#switchFor(meeting.own.isCameraWanted, this.changeCamera);
    const isCaptureBlocked = computed(
      () => Boolean(meeting.settings.value.water_mark_mode) && this.sharePeer.value !== undefined,
    );
    onAbort(
      abortSignal,
      effect(() => {
        if (!isCaptureBlocked.value) return undefined;
        blockCapture(true);
        return () => blockCapture(false);
      }),
    );
  }

  /** Sets a new timer for each second, so that a late timer never skips one. */
  #tick() {
    const passed = clock.elapsed() - this.#openedAt;
    this.#second.value = Math.round(passed / 1000);
    clock.after(1000 - Math.floor(passed % 1000), () => this.#tick(), this.abortSignal);
  }

  /** Returns a click handler that ignores a click shortly after any other click in the room. */
  press = (action: () => unknown) => () => {
    const now = clock.elapsed();
    if (now - this.#lastClickTime < clock.pause(MIN_CLICK_INTERVAL_MS)) return;
    this.#lastClickTime = now;
    void action();
  };

  /**
   * Returns the click handler of a device's button. It switches the device off at once, so that a user who has switched it
   * on by mistake isn't heard or seen. It doesn't switch the device on again if that was switched off just before the
   * press. Example: the host mutes everyone while the user presses the button to mute.
   * `isWanted`: the device is on, or is being opened.
   */
  #switchFor(isWanted: ReadonlySignal<boolean>, change: (open: boolean) => unknown) {
    const seenWanted = seenValue(isWanted, this.abortSignal);
    return () => {
      if (isWanted.value) this.#lastClickTime = Number.NEGATIVE_INFINITY;
      else if (seenWanted()) return;
      this.press(() => change(!isWanted.value))();
    };
  }

  /** `isCompulsion`: the host has requested it. */
  changeMic = async (open: boolean, isCompulsion = false) => {
    const { own } = this.meeting;
    if (open !== own.isMicWanted.value) showIfFailed(await own.controlMyMic(open, isCompulsion));
  };

  changeCamera = async (open: boolean, isCompulsion = false) => {
    const { own } = this.meeting;
    if (open !== own.isCameraWanted.value) showIfFailed(await own.controlMyVideo(open, isCompulsion));
  };

  switchCamera = async () => showIfFailed(await this.meeting.own.switchMyCamera());

  switchSpeakerStatus = () => {
    const { own } = this.meeting;
    const { speakerButton, otherAudioOutputs, audioOutputType } = own;
    if (speakerButton.value === 'headset') return void showNotice('声音通过耳机播放', 'warning');
    if (speakerButton.value === 'switch')
      return void own.switchSpeakerStatus(audioOutputType.value !== 'speaker');
    const choices = otherAudioOutputs.value.map(({ name, deviceId }) => ({
      title: name,
      run: () => void own.selectAudioOutput(deviceId),
    }));
    void showActionSheet('选择操作', choices, this.abortSignal);
  };

  quitShare() {
    this.#leftShareNumber.value = this.meeting.share.sharePeer.value?.shareNumber ?? 0;
  }

  /** Returns to the share that the user has left. Returns `false` if it has ended. */
  goBackShare(): boolean {
    this.#leftShareNumber.value = 0;
    return this.sharePeer.value !== undefined;
  }
}
