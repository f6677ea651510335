import { signal } from '@preact/signals';
import type { GalleryLayout } from './routes';

const SHORTEST = 10;
const LONGEST = 100;

/** How many tiles a page of the gallery shows, and whether it turns its pages by itself. */
export class MeetingLayoutViewModel {
  readonly layoutType = signal('4');
  readonly polling = signal(false);
  /** Seconds, empty when not set. */
  readonly pollTime = signal('');

  /** Takes over what is given, by the room or the host. */
  initData = (given: unknown) => {
    const { layoutType, polling, pollTime } = { ...this.result, ...(given as Partial<GalleryLayout>) };
    this.layoutType.value = String(layoutType);
    this.polling.value = String(polling) === '1';
    this.pollTime.value = String(pollTime) === '0' ? '' : String(pollTime);
  };

  get isValid(): boolean {
    const seconds = Number(this.pollTime.value);
    return !this.polling.value || (seconds >= SHORTEST && seconds <= LONGEST);
  }

  get result(): GalleryLayout {
    return {
      layoutType: this.layoutType.value,
      polling: this.polling.value ? '1' : '0',
      pollTime: this.pollTime.value || '0',
    };
  }
}
