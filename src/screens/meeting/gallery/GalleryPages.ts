import { computed, effect, signal } from '@preact/signals';
import { onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { isLandscape } from '../../../core/screen';
import type { Members } from '../../../meeting/Members';

/** How the pictures are laid out and turned. */
export class GalleryPages {
  /** Tiles on one page. */
  readonly pageSize = signal(4);
  /** 0 is the speaker, from 1 on it is that page of the gallery. */
  readonly currentPage = signal(0);
  readonly pageCount = computed(() => this.#pagesOf(this.pageSize.value));

  /** The same while nobody is seen; these pages count from 0. */
  readonly audioPageSize = computed(() => (isLandscape.value ? 6 : 9));
  readonly currentAudioPage = signal(0);
  readonly audioPageCount = computed(() => this.#pagesOf(this.audioPageSize.value));

  /** Seconds between the turns by themselves. */
  readonly autoPageInterval = signal(0);
  readonly autoPageTurn = signal(false);

  constructor(
    private readonly members: Pick<Members, 'showMemberArr'>,
    abortSignal: AbortSignal,
  ) {
    const stops = [effect(() => this.#stayWithin()), effect(() => this.#turnInTime())];
    onAbort(abortSignal, () => stops.map((stop) => stop()));
  }

  /** Who has a tile on a page. */
  membersOn = (page: number) => this.#page(page - 1, this.pageSize.value);
  audioMembersOn = (page: number) => this.#page(page, this.audioPageSize.value);

  #page(at: number, size: number) {
    return this.members.showMemberArr.value.slice(at * size, (at + 1) * size);
  }

  #pagesOf(size: number) {
    return Math.ceil(this.members.showMemberArr.value.length / size);
  }

  #stayWithin() {
    const lastAudioPage = Math.max(0, this.audioPageCount.value - 1);
    if (this.pageCount.value < this.currentPage.peek()) this.currentPage.value = this.pageCount.value;
    if (lastAudioPage < this.currentAudioPage.peek()) this.currentAudioPage.value = lastAudioPage;
  }

  /** The time begins anew with every turn, whoever made it. */
  #turnInTime() {
    const page = this.currentPage.value;
    const pages = this.pageCount.value;
    const interval = this.autoPageTurn.value ? this.autoPageInterval.value : 0;
    if (interval <= 0 || pages < 2 || page === 0) return undefined;
    return clock.after(interval * 1000, () => {
      this.currentPage.value = (page % pages) + 1;
    });
  }
}
