interface PictureSize {
  width: number;
  height: number;
  frameRate: number;
}

type Camera = PictureSize & Pick<MediaTrackConstraints, 'facingMode' | 'deviceId'>;

/** Browsers on a desk can; a web view only if its host has put `getDisplayMedia` into it. */
export const canCaptureScreen = () => 'getDisplayMedia' in (navigator.mediaDevices ?? {});

/**
 * Takes microphone, camera or screen. `stop()` of the track gives it back.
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
};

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

const take = async (from: (devices: MediaDevices) => Promise<MediaStream>) =>
  (await from(navigator.mediaDevices)).getTracks()[0]!;
