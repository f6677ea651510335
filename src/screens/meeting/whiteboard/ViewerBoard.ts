import { abortWhen, onAbort } from '../../../core/abortSignals';
import type { Member } from '../../../meeting/Member';
import type { InRoomController } from '../room/InRoomController';
import { Artboard } from './Artboard';

/** The transparent board over what another member shares, who gets what is drawn on it. */
export class ViewerBoard extends Artboard {
  constructor(
    private readonly controller: InRoomController,
    private readonly sharer: Member,
    abortSignal: AbortSignal,
  ) {
    super(controller.meeting, abortSignal);
  }

  /**
   * A drawing that nobody else gets doesn't stay here either: the page begins anew, with what the others see, once nobody
   * draws there. What a page tells before it is ready nobody has drawn.
   */
  protected async relay(text: string) {
    const { page, meeting, sharer } = this;
    const [frameKey, isDrawn] = [page.frameKey.value, page.state.value === 'ready'];
    const outcome = await meeting.share.spectatorEditorAnnotation(text, sharer.memid);
    if (!outcome || outcome.ok || !isDrawn) return;
    onAbort(abortWhen(page.isIdle, this.abortSignal), () => {
      if (this.abortSignal.aborted || frameKey !== page.frameKey.value) return;
      page.reload();
      meeting.tell(outcome.error.msg, 'fail');
    });
  }

  /** What is shared, as it is seen now. */
  protected async picture() {
    const video = this.controller.sharedPicture.value;
    if (!video) return undefined;
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: video.videoWidth, height: video.videoHeight });
    canvas.getContext('2d')?.drawImage(video, 0, 0);
    return (await new Promise<Blob | null>((done) => canvas.toBlob(done))) ?? undefined;
  }

  endShare() {
    this.controller.quitShare();
  }
}
