import { clock } from '../../core/clock';

export interface PictureSize {
  width: number;
  height: number;
  frameRate: number;
}

type Camera = PictureSize & Pick<MediaTrackConstraints, 'facingMode' | 'deviceId'>;

/**
 * Takes microphone, camera, screen or a chosen picture. `stop()` of the track gives it back.
 * A refusal fails with "Unable to getUserMedia: ..." or "Unable to getDisplayMedia: ...", and the browser's name for it.
 */
export const capture = {
  microphone: (deviceId?: string) => take('getUserMedia', { audio: deviceId ? { deviceId } : true }),
  camera: (wanted: Camera) => take('getUserMedia', { video: wanted }),

  /** The screen as it is, made smaller if need be. */
  screen({ width, height, frameRate }: PictureSize) {
    const video = { width: { max: width }, height: { max: height }, frameRate: { max: frameRate } };
    return take('getDisplayMedia', { video });
  },

  /** Lets the person choose a picture. */
  async image({ width, height }: PictureSize) {
    const picture = await createImageBitmap(await choosePicture());
    const scale = Math.min(1, width / picture.width, height / picture.height);
    const canvas = document.createElement('canvas');
    canvas.width = picture.width * scale;
    canvas.height = picture.height * scale;
    const draw = () => canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
    draw();
    const [track] = canvas.captureStream().getVideoTracks();
    track!.contentHint = 'detail';
    /** Only what is drawn is sent, and who comes later wants to see it too. */
    const stop = clock.every(200, () => (track!.readyState === 'live' ? draw() : stop()));
    return track!;
  },
};

async function take(method: 'getUserMedia' | 'getDisplayMedia', constraints: MediaStreamConstraints) {
  try {
    const [track] = (await navigator.mediaDevices[method](constraints)).getTracks();
    return track!;
  } catch (error) {
    const { name, message } = error as Error;
    throw Object.assign(new Error(`Unable to ${method}: ${message}`), { name });
  }
}

function choosePicture(): Promise<File> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  return new Promise((chosen, cancelled) => {
    const end = () => {
      const file = input.files?.[0];
      if (file) chosen(file);
      else cancelled(new Error('Unable to getDisplayMedia: no picture was chosen'));
    };
    input.onchange = end;
    input.addEventListener('cancel', end);
    /** Older engines don't tell that nothing was chosen; the page has the focus again then. */
    window.addEventListener('focus', () => clock.after(1000, end), { once: true });
    input.click();
  });
}
