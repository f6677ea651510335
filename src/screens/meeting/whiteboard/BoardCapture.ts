import { clock } from '../../../core/clock';
import { Events } from '../../../core/Events';
import type { BoardPage } from './BoardPage';

/**
 * How often the last frame is drawn again, so that viewers who join later see it. If needed, a new frame is requested,
 * too.
 */
const INTERVAL_MS = 200;
/** Several, because the page may still be drawing the change. */
const FRAMES_PER_CHANGE = 3;
/** After so many intervals a frame is requested in any case, because the page doesn't report that a laser pointer fades. */
const MAX_INTERVALS_WITHOUT_REQUEST = 5;
/** After so many intervals without a frame, the share counts as interrupted. */
const MAX_INTERVALS_WITHOUT_FRAME = 25;

/** Captures the whiteboard's page as a video track, until `abortSignal` ends. */
export class BoardCapture {
  /** `started`: the first frame has arrived. `interrupted`: no frame has arrived for 5 s. */
  readonly events = new Events<{ started: undefined; interrupted: undefined }>();
  #canvas?: HTMLCanvasElement;
  #frame?: ImageBitmap;
  #framesNeeded = FRAMES_PER_CHANGE;
  #hasResponse = true;
  #intervalsSinceRequest = 0;
  #intervalsSinceFrame = 0;

  constructor(
    private readonly page: BoardPage,
    abortSignal: AbortSignal,
  ) {
    page.events.on(
      'change',
      () => {
        this.#needFrames(FRAMES_PER_CHANGE);
        if (this.#hasResponse) this.#requestFrame();
      },
      abortSignal,
    );
    page.events.on('frame', (frame) => this.#receiveFrame(frame), abortSignal);
    page.events.on(
      'ready',
      () => {
        this.#needFrames(FRAMES_PER_CHANGE);
        this.#requestFrame();
      },
      abortSignal,
    );
    clock.every(INTERVAL_MS, () => this.#tick(), abortSignal);
  }

  /** Returns a new track. Each share needs one, because a lost connection ends the track. */
  track(): MediaStreamTrack {
    const [track] = this.#canvas!.captureStream().getVideoTracks() as [MediaStreamTrack];
    track.contentHint = 'detail';
    return track;
  }

  #needFrames(count: number) {
    this.#framesNeeded = Math.max(this.#framesNeeded, count);
  }

  #tick() {
    this.#draw();
    if (this.page.state.value !== 'ready') return;
    this.#intervalsSinceRequest++;
    this.#intervalsSinceFrame++;
    if (this.#intervalsSinceFrame === MAX_INTERVALS_WITHOUT_FRAME) {
      if (this.#frame) this.events.emit('interrupted');
      else this.page.events.emit('failed');
    }
    if (
      (this.#hasResponse && this.#framesNeeded > 0) ||
      this.#intervalsSinceRequest >= MAX_INTERVALS_WITHOUT_REQUEST
    )
      this.#requestFrame();
  }

  #requestFrame() {
    this.#framesNeeded--;
    this.#hasResponse = false;
    this.#intervalsSinceRequest = 0;
    this.page.call('frame');
  }

  /** Handles a frame, or a failed request if it is `undefined`. Late frames count, too, because a slow device has no others. */
  #receiveFrame(frame?: ImageBitmap) {
    this.#hasResponse = true;
    if (!frame) return this.#needFrames(1);
    this.#intervalsSinceFrame = 0;
    const isFirst = !this.#frame;
    this.#frame?.close();
    this.#frame = frame;
    this.#draw();
    if (isFirst) this.events.emit('started');
  }

  /** Draws the last frame. Repeating it lets viewers who join later see it. */
  #draw() {
    if (!this.#frame) return;
    const { width, height } = this.#frame;
    this.#canvas ??= document.createElement('canvas');
    if (this.#canvas.width !== width || this.#canvas.height !== height)
      Object.assign(this.#canvas, { width, height });
    this.#canvas.getContext('2d')?.drawImage(this.#frame, 0, 0);
  }
}
