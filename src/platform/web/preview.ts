import { atEnd, ifWanted } from '../../core/lifetime';
import { logger } from '../../core/log';
import { explainRefusal } from '../permission';
import { capture } from './capture';

const size = { width: 1920, height: 1080, frameRate: 30 };

/**
 * The person's own picture before a meeting, until `life` ends; nothing when there is none. The browser keeps it upright
 * however the device is turned. Who refuses the camera reads where to allow it.
 */
export async function previewCamera(
  front: boolean,
  life: AbortSignal,
): Promise<MediaStreamTrack | undefined> {
  const camera = capture.camera({ ...size, facingMode: front ? 'user' : 'environment' });
  try {
    const track = await ifWanted(life, camera, (track) => track.stop());
    if (track) atEnd(life, () => track.stop());
    return track;
  } catch (error) {
    logger('Preview').warning(`camera: ${error}`);
    if (!life.aborted && (error as Error).name === 'NotAllowedError') void explainRefusal('camera');
    return undefined;
  }
}
