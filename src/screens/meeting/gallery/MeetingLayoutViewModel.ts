import { signal } from '@preact/signals';
import type { GalleryLayout } from './galleryLayout';

const SHORTEST = 10;
const LONGEST = 100;

/** How many tiles a page of the gallery shows, and whether it turns its pages by itself. */
export class MeetingLayoutViewModel {
  readonly tiles = signal(4);
  readonly polling = signal(false);
  /** Seconds, empty when not set. */
  readonly pollTime = signal('');

  /** Takes over what is given, by the room or the host. */
  initData = (given: Partial<GalleryLayout>) => {
    const { tiles, polling, pollTime } = { ...this.result, ...given };
    this.tiles.value = tiles;
    this.polling.value = polling;
    this.pollTime.value = pollTime ? String(pollTime) : '';
  };

  get isValid(): boolean {
    const seconds = Number(this.pollTime.value);
    return !this.polling.value || (seconds >= SHORTEST && seconds <= LONGEST);
  }

  get result(): GalleryLayout {
    return {
      tiles: this.tiles.value,
      polling: this.polling.value,
      pollTime: Number(this.pollTime.value),
    };
  }
}
