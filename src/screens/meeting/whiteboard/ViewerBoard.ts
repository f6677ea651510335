import { abortWhen, onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Member } from '../../../meeting/Member';
import type { InRoomController } from '../room/InRoomController';
import { Artboard } from './Artboard';

const RETRY_DELAY_MS = 10_000;

/** The transparent whiteboard over another member's share. Drawings are sent to the sharer. */
export class ViewerBoard extends Artboard {
  constructor(
    private readonly controller: InRoomController,
    private readonly sharer: Member,
    abortSignal: AbortSignal,
  ) {
    super(controller.meeting, abortSignal);
    const { page } = this;
    const retry = () => {
      // a slow page may be ready by now
      if (page.state.value === 'failed') page.reload();
    };
    page.events.on('failed', () => clock.after(RETRY_DELAY_MS, retry, abortSignal), abortSignal);
  }

  /**
   * Sends a drawing to the sharer. If the service rejects it, the page reloads as soon as the user pauses, so that the
   * drawing disappears here, too. If the page wasn't ready yet, the message wasn't a drawing, and there is nothing to
   * remove.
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

  /** Returns the current frame of the share. */
  protected async picture() {
    const video = this.controller.shareVideo.value;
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
