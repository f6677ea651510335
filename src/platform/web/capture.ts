interface VideoSize {
  width: number;
  height: number;
  frameRate: number;
}

type Camera = VideoSize & Pick<MediaTrackConstraints, 'facingMode'>;

/**
 * Whether the user can share the screen, as in desktop browsers. In a web view, the host app provides
 * `getDisplayMedia`.
 */
export const canCaptureScreen = () => 'getDisplayMedia' in (navigator.mediaDevices ?? {});

/**
 * Captures the microphone, the camera or the screen until the track's `stop()` is called. The errors are the browser's:
 * `NotAllowedError` if the user refuses, `NotFoundError` if there is no such device.
 */
export const capture = {
  microphone: (deviceId?: string) => openDevice('audio', {}, deviceId),
  camera: (camera: Camera, deviceId?: string) => openDevice('video', camera, deviceId),

  /** Scales a larger screen down. Returns `undefined` if the user refuses the system's or the browser's dialog. */
  screen: ({ width, height, frameRate }: VideoSize) =>
    getTrack((devices) =>
      devices.getDisplayMedia({
        video: { width: { max: width }, height: { max: height }, frameRate: { max: frameRate } },
      }),
    ).catch((error: Error) => {
      if (error.name === 'NotAllowedError' && !FORBIDDEN.test(error.message)) return undefined;
      throw error;
    }),
};

/** The message of a `NotAllowedError` if the system or a policy forbids the capture, and not the user. */
const FORBIDDEN = /by system|policy/;

/** Returns a track that has ended, for a sender whose device can't be opened. */
export function endedTrack(kind: 'audio' | 'video'): MediaStreamTrack {
  const connection = new RTCPeerConnection();
  const { track } = connection.addTransceiver(kind).receiver;
  connection.close();
  return track;
}

/** Whether the user has already granted the permission. */
export async function isAllowed(device: 'microphone' | 'camera') {
  // Some browsers don't know these names.
  const permission = await navigator.permissions
    ?.query({ name: device as PermissionName })
    .catch(() => undefined);
  return permission?.state === 'granted';
}

/**
 * Opens this device, or any other if it was disconnected. Without `exact`, the browser may choose another one anyway.
 */
async function openDevice(kind: 'audio' | 'video', constraints: MediaTrackConstraints, deviceId?: string) {
  const openAny = () => getTrack((devices) => devices.getUserMedia({ [kind]: constraints }));
  if (!deviceId) return openAny();
  const exactConstraints = { ...constraints, deviceId: { exact: deviceId } };
  try {
    return await getTrack((devices) => devices.getUserMedia({ [kind]: exactConstraints }));
  } catch (error) {
    if ((error as Error).name !== 'OverconstrainedError') throw error;
    return openAny();
  }
}

const getTrack = async (open: (devices: MediaDevices) => Promise<MediaStream>) =>
  (await open(navigator.mediaDevices)).getTracks()[0]!;
