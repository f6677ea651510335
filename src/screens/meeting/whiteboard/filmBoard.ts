import { clock } from '../../../core/clock';
import type { BoardPage } from './BoardPage';

const PAUSE = 200;
/** After a change the page may still be painting. */
const PICTURES_OF_CHANGE = 3;

/** The board as a video: a picture every 200 ms, and a new one when the page looks different. */
export async function filmBoard(page: BoardPage, wanted: AbortSignal): Promise<MediaStreamTrack> {
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d')!;
  let picture = await page.frame();
  let due = PICTURES_OF_CHANGE;
  page.events.on(
    'change',
    () => {
      due = PICTURES_OF_CHANGE;
    },
    wanted,
  );
  /** Also the same once more: who comes later has seen none. */
  const show = () => {
    const { width, height } = picture;
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.drawImage(picture, 0, 0);
  };
  show();
  const [track] = canvas.captureStream().getVideoTracks() as [MediaStreamTrack];
  track.contentHint = 'detail';
  /** A broken connection ends the track, and another film takes its place. */
  const film = async () => {
    for (let pause = clock.sleep(PAUSE, wanted); (await pause) && track.readyState === 'live'; ) {
      pause = clock.sleep(PAUSE, wanted);
      if (due > 0) {
        due--;
        picture.close();
        picture = await page.frame();
      }
      show();
    }
  };
  void film();
  return track;
}
