import { clock } from '../../../core/clock';
import { Events } from '../../../core/Events';
import type { BoardPage } from './BoardPage';

/** Between two passes, in which a picture is shown again and what is still due asked for. */
const PASS_MS = 200;
/** After a change the page may still be painting. */
const PICTURES_OF_CHANGE = 3;
/** Passes after which a picture is asked for in any case: what fades away changes without a word. */
const MAX_PASSES_WITHOUT_REQUEST = 5;
/** Passes without any picture after which people have to know. */
const MAX_PASSES_WITHOUT_PICTURE = 25;

/** The board as a video, from its first page until the end of its `abortSignal`. */
export class BoardCapture {
  /** `begins`: the first picture is there; `breaksOff`: no other has come for a while. */
  readonly events = new Events<{ begins: undefined; breaksOff: undefined }>();
  #canvas?: HTMLCanvasElement;
  #picture?: ImageBitmap;
  #due = PICTURES_OF_CHANGE;
  #isAnswered = true;
  #sinceAsked = 0;
  #sincePicture = 0;

  constructor(
    private readonly page: BoardPage,
    abortSignal: AbortSignal,
  ) {
    page.events.on(
      'change',
      () => {
        this.#expect(PICTURES_OF_CHANGE);
        if (this.#isAnswered) this.#ask();
      },
      abortSignal,
    );
    page.events.on('frame', (picture) => this.#take(picture), abortSignal);
    page.events.on(
      'ready',
      () => {
        this.#expect(PICTURES_OF_CHANGE);
        this.#ask();
      },
      abortSignal,
    );
    clock.every(PASS_MS, () => this.#pass(), abortSignal);
  }

  /** A new one for each share: a broken connection ends the track. */
  track(): MediaStreamTrack {
    const [track] = this.#canvas!.captureStream().getVideoTracks() as [MediaStreamTrack];
    track.contentHint = 'detail';
    return track;
  }

  #expect(pictures: number) {
    this.#due = Math.max(this.#due, pictures);
  }

  #pass() {
    this.#show();
    if (this.page.state.value !== 'ready') return;
    this.#sinceAsked++;
    this.#sincePicture++;
    if (this.#sincePicture === MAX_PASSES_WITHOUT_PICTURE) {
      if (this.#picture) this.events.emit('breaksOff');
      else this.page.events.emit('failed');
    }
    if ((this.#isAnswered && this.#due > 0) || this.#sinceAsked >= MAX_PASSES_WITHOUT_REQUEST) this.#ask();
  }

  #ask() {
    this.#due--;
    this.#isAnswered = false;
    this.#sinceAsked = 0;
    this.page.call('frame');
  }

  /** Late ones count as well: a slow device has no others. */
  #take(picture?: ImageBitmap) {
    this.#isAnswered = true;
    if (!picture) return this.#expect(1);
    this.#sincePicture = 0;
    const isFirst = !this.#picture;
    this.#picture?.close();
    this.#picture = picture;
    this.#show();
    if (isFirst) this.events.emit('begins');
  }

  /** Also the same once more: who comes later has seen none. */
  #show() {
    if (!this.#picture) return;
    const { width, height } = this.#picture;
    this.#canvas ??= document.createElement('canvas');
    if (this.#canvas.width !== width || this.#canvas.height !== height)
      Object.assign(this.#canvas, { width, height });
    this.#canvas.getContext('2d')?.drawImage(this.#picture, 0, 0);
  }
}
