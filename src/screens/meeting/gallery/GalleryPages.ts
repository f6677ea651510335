import { computed, effect, signal } from '@preact/signals';
import { onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { isLandscape } from '../../../core/screen';
import type { Members } from '../../../meeting/Members';

/** Divides the members into the pages of the gallery, and turns the pages automatically. */
export class GalleryPages {
  /** Tiles on one page. */
  readonly pageSize = signal(4);
  /** 0 is the speaker view. The pages of the gallery count from 1. */
  readonly currentPage = signal(0);
  readonly pageCount = computed(() => this.#countPages(this.pageSize.value));

  /** While all cameras are off, the "audio pages" are shown instead, with more members on each page. */
  readonly audioPageSize = computed(() => (isLandscape.value ? 6 : 9));
  /** Counts from 0. */
  readonly currentAudioPage = signal(0);
  readonly audioPageCount = computed(() => this.#countPages(this.audioPageSize.value));

  /** In seconds. */
  readonly autoPageInterval = signal(0);
  readonly autoPageTurn = signal(false);

  constructor(
    private readonly members: Pick<Members, 'showMemberArr'>,
    abortSignal: AbortSignal,
  ) {
    const stops = [effect(() => this.#keepPagesInRange()), effect(() => this.#scheduleNextPage())];
    onAbort(abortSignal, () => stops.map((stop) => stop()));
  }

  membersOn = (page: number) => this.#slice(page - 1, this.pageSize.value);
  audioMembersOn = (page: number) => this.#slice(page, this.audioPageSize.value);

  #slice(at: number, size: number) {
    return this.members.showMemberArr.value.slice(at * size, (at + 1) * size);
  }

  #countPages(size: number) {
    return Math.ceil(this.members.showMemberArr.value.length / size);
  }

  #keepPagesInRange() {
    const lastAudioPage = Math.max(0, this.audioPageCount.value - 1);
    if (this.pageCount.value < this.currentPage.peek()) this.currentPage.value = this.pageCount.value;
    if (lastAudioPage < this.currentAudioPage.peek()) this.currentAudioPage.value = lastAudioPage;
  }

  /** Turns to the next page after the interval. The interval restarts when the user turns a page. */
  #scheduleNextPage() {
    const page = this.currentPage.value;
    const pages = this.pageCount.value;
    const interval = this.autoPageTurn.value ? this.autoPageInterval.value : 0;
    if (interval <= 0 || pages < 2 || page === 0) return undefined;
    return clock.after(interval * 1000, () => {
      this.currentPage.value = (page % pages) + 1;
    });
  }
}
