import { computed, signal } from '@preact/signals';
import { Attempts, onAbort, unlessAborted } from '../../../core/abortSignals';
import { userDefault } from '../../../core/UserDefault';
import { mediaDevices } from '../../../platform/web/devices';
import { previewCamera } from '../../../platform/web/preview';

/** The person's own picture before a meeting, on as long as the camera is wanted for joining. */
export class CameraPreview {
  readonly track = signal<MediaStreamTrack>();
  /** How many there are, once that is known. */
  readonly #cameras = signal<number>();
  readonly hasSeveral = computed(() => (this.#cameras.value ?? 0) > 1);
  readonly #attempts: Attempts;
  #front = true;

  constructor(private readonly abortSignal: AbortSignal) {
    this.#attempts = new Attempts(abortSignal);
    onAbort(abortSignal, () => {
      this.track.value = undefined;
    });
    void this.#begin();
  }

  async #begin() {
    const wasWanted = userDefault.joinMeetVideoOpen.value;
    await this.#count();
    if (this.#cameras.value === 0) userDefault.joinMeetVideoOpen.value = false;
    else if (wasWanted && userDefault.joinMeetVideoOpen.value && !this.track.value) void this.take();
  }

  async #count() {
    const devices = await unlessAborted(
      this.abortSignal,
      mediaDevices.enumerateDevices().catch(() => []),
    );
    if (devices) this.#cameras.value = devices.filter(({ kind }) => kind === 'videoinput').length;
  }

  /** The camera is wanted for joining at once, whoever is faster than its picture; one that can't be had is not. */
  take = async () => {
    const wanted = this.#attempts.next();
    userDefault.joinMeetVideoOpen.value = true;
    const track = await previewCamera(this.#front, wanted);
    if (wanted.aborted) return;
    this.track.value = track;
    userDefault.joinMeetVideoOpen.value = track !== undefined;
  };

  #giveBack() {
    this.#attempts.end();
    this.track.value = undefined;
  }

  /** Leaves the camera to a meeting; whoever does not get in sees themselves again. */
  lendTo = async (enter: () => Promise<unknown>) => {
    this.#giveBack();
    if (!(await enter()) && !this.abortSignal.aborted && userDefault.joinMeetVideoOpen.value)
      void this.take();
  };

  clickCamera = () => {
    if (this.#cameras.value === 0) return;
    if (!userDefault.joinMeetVideoOpen.value) return void this.take();
    userDefault.joinMeetVideoOpen.value = false;
    this.#giveBack();
  };

  updateCamera = () => {
    this.#front = !this.#front;
    void this.take();
  };
}
