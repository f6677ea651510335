import { clock } from '../../core/clock';
import { chooseFiles } from './localFiles';

interface PictureSize {
  width: number;
  height: number;
  frameRate: number;
}

type Camera = PictureSize & Pick<MediaTrackConstraints, 'facingMode' | 'deviceId'>;

/** Browsers on a desk can; a web view only if its host has put `getDisplayMedia` into it. */
export const canCaptureScreen = () => 'getDisplayMedia' in (navigator.mediaDevices ?? {});

/**
 * Takes microphone, camera, screen or a chosen picture. `stop()` of the track gives it back.
 * It fails as the browser does: `NotAllowedError` when the person refuses, `NotFoundError` when there is no such device.
 */
export const capture = {
  /** This one, or any if it has gone. Without `exact` the browser may take another all the same. */
  async microphone(deviceId?: string): Promise<MediaStreamTrack> {
    try {
      const audio = deviceId ? { deviceId: { exact: deviceId } } : true;
      return await take((devices) => devices.getUserMedia({ audio }));
    } catch (error) {
      if ((error as Error).name !== 'OverconstrainedError') throw error;
      return capture.microphone();
    }
  },

  camera: (video: Camera) => take((devices) => devices.getUserMedia({ video })),

  /** The screen as it is, made smaller if need be. */
  screen: ({ width, height, frameRate }: PictureSize) =>
    take((devices) =>
      devices.getDisplayMedia({
        video: { width: { max: width }, height: { max: height }, frameRate: { max: frameRate } },
      }),
    ),

  /** Lets the person choose a picture. */
  async image({ width, height }: PictureSize) {
    const picture = await createImageBitmap(await choosePicture());
    const scale = Math.min(1, width / picture.width, height / picture.height);
    const canvas = document.createElement('canvas');
    canvas.width = picture.width * scale;
    canvas.height = picture.height * scale;
    const context = canvas.getContext('2d')!;
    context.drawImage(picture, 0, 0, canvas.width, canvas.height);
    picture.close();
    const track = canvas.captureStream().getVideoTracks()[0]!;
    track.contentHint = 'detail';
    /** Only what is drawn is sent, and who comes later wants to see it too. */
    context.globalCompositeOperation = 'copy';
    const stop = clock.every(200, () => {
      if (track.readyState === 'live') context.drawImage(canvas, 0, 0);
      else stop();
    });
    return track;
  },
};

/** Whether the person was asked before, and said yes. */
export async function isAllowed(device: 'microphone' | 'camera') {
  /** Not every browser knows these names. */
  const permission = await navigator.permissions
    ?.query({ name: device as PermissionName })
    .catch(() => undefined);
  return permission?.state === 'granted';
}

const take = async (from: (devices: MediaDevices) => Promise<MediaStream>) =>
  (await from(navigator.mediaDevices)).getTracks()[0]!;

async function choosePicture(): Promise<File> {
  const [picture] = await chooseFiles('image/*');
  if (!picture) throw new DOMException('no picture was chosen', 'NotAllowedError');
  return picture;
}
