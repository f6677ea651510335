import { signal } from '@preact/signals';
import type { GalleryLayout } from './galleryLayout';

const MIN_POLL_SECONDS = 10;
const MAX_POLL_SECONDS = 100;

/** Edits the number of tiles on a page and the automatic turning of pages. */
export class MeetingLayoutViewModel {
  readonly tiles = signal(4);
  readonly polling = signal(false);
  /** In seconds, or empty. */
  readonly pollTime = signal('');

  /** Applies the values from the room or the host app. Missing ones stay as they are. */
  initData = (given: Partial<GalleryLayout>) => {
    const { tiles, polling, pollTime } = { ...this.result, ...given };
    this.tiles.value = tiles;
    this.polling.value = polling;
    this.pollTime.value = pollTime ? String(pollTime) : '';
  };

  get isValid(): boolean {
    const seconds = Number(this.pollTime.value);
    return !this.polling.value || (seconds >= MIN_POLL_SECONDS && seconds <= MAX_POLL_SECONDS);
  }

  get result(): GalleryLayout {
    return {
      tiles: this.tiles.value,
      polling: this.polling.value,
      pollTime: Number(this.pollTime.value),
    };
  }
}
