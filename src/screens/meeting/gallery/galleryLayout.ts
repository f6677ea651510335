import { isObject } from '../../../api/records/record';

export interface GalleryLayout {
  /** The number of tiles on a page: 4, 6 or 9. */
  tiles: number;
  /** Whether the pages turn automatically. */
  polling: boolean;
  /** The interval in seconds, 0 if it was never set. */
  pollTime: number;
}

/** Converts a layout to the host app's format. */
export const toHost = ({ tiles, polling, pollTime }: GalleryLayout) => ({
  layoutType: String(tiles),
  polling: polling ? '1' : '0',
  pollTime: String(pollTime),
});

/** Reads those fields of a layout that the host app has passed. */
export const fromHost = (given: unknown): Partial<GalleryLayout> => {
  if (!isObject(given)) return {};
  const { layoutType, polling, pollTime } = given;
  return {
    ...(layoutType !== undefined && { tiles: Number(layoutType) }),
    ...(polling !== undefined && { polling: String(polling) === '1' }),
    ...(pollTime !== undefined && { pollTime: Number(pollTime) || 0 }),
  };
};
