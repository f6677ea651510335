interface PictureSize {
  width: number;
  height: number;
  frameRate: number;
}

type Camera = PictureSize & Pick<MediaTrackConstraints, 'facingMode'>;

/** Browsers on a desk can; a web view only if its host has put `getDisplayMedia` into it. */
export const canCaptureScreen = () => 'getDisplayMedia' in (navigator.mediaDevices ?? {});

/**
 * Takes microphone, camera or screen. `stop()` of the track gives it back.
 * It fails as the browser does: `NotAllowedError` when the person refuses, `NotFoundError` when there is no such device.
 */
export const capture = {
  microphone: (deviceId?: string) => takeThis('audio', {}, deviceId),
  camera: (camera: Camera, deviceId?: string) => takeThis('video', camera, deviceId),

  /** The screen as it is, made smaller if need be. `undefined` if the user refuses the system's or the browser's dialog. */
  screen: ({ width, height, frameRate }: PictureSize) =>
    take((devices) =>
      devices.getDisplayMedia({
        video: { width: { max: width }, height: { max: height }, frameRate: { max: frameRate } },
      }),
    ).catch((error: Error) => {
      if (error.name === 'NotAllowedError' && !FORBIDDEN.test(error.message)) return undefined;
      throw error;
    }),
};

/** The browser's message if it may not capture the screen and has shown no dialog. The error's name is the same. */
const FORBIDDEN = /by system|policy/;

/** A track that has ended already, for when something has to be sent and there is nothing. */
export function deadTrack(kind: 'audio' | 'video'): MediaStreamTrack {
  const connection = new RTCPeerConnection();
  const { track } = connection.addTransceiver(kind).receiver;
  connection.close();
  return track;
}

/** Whether the person was asked before, and said yes. */
export async function isAllowed(device: 'microphone' | 'camera') {
  /** Not every browser knows these names. */
  const permission = await navigator.permissions
    ?.query({ name: device as PermissionName })
    .catch(() => undefined);
  return permission?.state === 'granted';
}

/** This device, or any if it has gone. Without `exact` the browser may take another all the same. */
async function takeThis(kind: 'audio' | 'video', wishes: MediaTrackConstraints, deviceId?: string) {
  const any = () => take((devices) => devices.getUserMedia({ [kind]: wishes }));
  if (!deviceId) return any();
  const exactly = { ...wishes, deviceId: { exact: deviceId } };
  try {
    return await take((devices) => devices.getUserMedia({ [kind]: exactly }));
  } catch (error) {
    if ((error as Error).name !== 'OverconstrainedError') throw error;
    return any();
  }
}

const take = async (from: (devices: MediaDevices) => Promise<MediaStream>) =>
  (await from(navigator.mediaDevices)).getTracks()[0]!;
