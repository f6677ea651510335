import { onAbort, unlessAborted } from '../../core/abortSignals';
import { logger } from '../../core/log';
import { showNotice } from '../../ui/overlays/notice';
import { explainRefusal } from '../permission';
import { capture } from './capture';

const size = { width: 1920, height: 1080, frameRate: 30 };

/**
 * The person's own picture before a meeting, until `abortSignal` ends; nothing when there is none. The browser keeps it upright
 * however the device is turned. Who gets none reads where to allow the camera, or that it failed.
 */
export async function previewCamera(
  front: boolean,
  abortSignal: AbortSignal,
): Promise<MediaStreamTrack | undefined> {
  const camera = capture.camera({ ...size, facingMode: front ? 'user' : 'environment' });
  try {
    const track = await unlessAborted(abortSignal, camera, (track) => track.stop());
    if (track) onAbort(abortSignal, () => track.stop());
    return track;
  } catch (error) {
    logger('Preview').warning(`camera: ${error}`);
    if (abortSignal.aborted) return undefined;
    if ((error as Error).name === 'NotAllowedError') void explainRefusal('camera');
    else void showNotice('操作出错，请稍后再试', 'fail');
    return undefined;
  }
}
