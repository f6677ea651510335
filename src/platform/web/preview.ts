import { onAbort, unlessAborted } from '../../core/abortSignals';
import { logger } from '../../core/log';
import { showNotice } from '../../ui/overlays/notice';
import { explainRefusal } from '../permission';
import { capture } from './capture';

const size = { width: 1920, height: 1080, frameRate: 30 };

/**
 * Opens the camera for a preview before the meeting, until `abortSignal` is aborted. Returns `undefined` if that fails, and
 * tells the user why.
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
    logger('Preview').warning(`the camera can't be opened: ${error}`);
    if (abortSignal.aborted) return undefined;
    if ((error as Error).name === 'NotAllowedError') void explainRefusal('camera');
    else void showNotice('操作出错，请稍后再试', 'fail');
    return undefined;
  }
}
