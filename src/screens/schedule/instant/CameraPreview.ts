import { computed, signal } from '@preact/signals';
import { Attempts, onAbort, unlessAborted, whileTrue } from '../../../core/abortSignals';
import { userDefault } from '../../../core/UserDefault';
import { mediaDevices } from '../../../platform/web/devices';
import { previewCamera } from '../../../platform/web/preview';
import { topPageSignal } from '../../../ui/overlays/Layers';

/**
 * The video of the user's camera before a meeting. It is on if the camera will be on in the meeting. It is closed while
 * another page covers the preview, because the user may answer a call, and that meeting needs the camera.
 */
export class CameraPreview {
  readonly track = signal<MediaStreamTrack>();
  /** The number of cameras, or `undefined` until it is known. */
  readonly #cameraCount = signal<number>();
  readonly hasSeveralCameras = computed(() => (this.#cameraCount.value ?? 0) > 1);
  readonly #attempts: Attempts;
  #isFrontCamera = true;

  constructor(private readonly abortSignal: AbortSignal) {
    this.#attempts = new Attempts(abortSignal);
    const isOnTop = computed(() => topPageSignal() === abortSignal);
    const stop = whileTrue(isOnTop, (whileOnTop) => {
      onAbort(whileOnTop, () => this.#close());
      void this.#start(whileOnTop);
    });
    onAbort(abortSignal, stop);
  }

  async #start(whileOnTop: AbortSignal) {
    const wasWanted = userDefault.joinMeetVideoOpen.value;
    await this.#countCameras();
    if (whileOnTop.aborted) return;
    if (this.#cameraCount.value === 0) userDefault.joinMeetVideoOpen.value = false;
    else if (wasWanted && userDefault.joinMeetVideoOpen.value && !this.track.value) void this.open();
  }

  async #countCameras() {
    const devices = await unlessAborted(
      this.abortSignal,
      mediaDevices.enumerateDevices().catch(() => []),
    );
    if (devices) this.#cameraCount.value = devices.filter(({ kind }) => kind === 'videoinput').length;
  }

  /** Opens the camera. If the user joins before its video appears, the camera is on in the meeting all the same. */
  open = async () => {
    const attempt = this.#attempts.next();
    userDefault.joinMeetVideoOpen.value = true;
    const track = await previewCamera(this.#isFrontCamera, attempt);
    if (attempt.aborted) return;
    this.track.value = track;
    userDefault.joinMeetVideoOpen.value = track !== undefined;
  };

  #close() {
    this.#attempts.end();
    this.track.value = undefined;
  }

  /** Closes the camera so that the meeting can open it. Opens it again if joining fails. */
  releaseFor = async (join: () => Promise<unknown>) => {
    this.#close();
    if (!(await join()) && !this.abortSignal.aborted && userDefault.joinMeetVideoOpen.value) void this.open();
  };

  clickCamera = () => {
    if (this.#cameraCount.value === 0) return;
    if (!userDefault.joinMeetVideoOpen.value) return void this.open();
    userDefault.joinMeetVideoOpen.value = false;
    this.#close();
  };

  updateCamera = () => {
    this.#isFrontCamera = !this.#isFrontCamera;
    void this.open();
  };
}
