import { isObject } from '../../../api/records/record';

/** How the gallery looks. */
export interface GalleryLayout {
  /** On a page: 4, 6 or 9. */
  tiles: number;
  /** The gallery turns its pages by itself. */
  polling: boolean;
  /** Seconds that a page then stays, 0 when never set. */
  pollTime: number;
}

/** The same in the texts of the host. */
export const toHost = ({ tiles, polling, pollTime }: GalleryLayout) => ({
  layoutType: String(tiles),
  polling: polling ? '1' : '0',
  pollTime: String(pollTime),
});

/** What the host leaves out stays as it was. */
export const fromHost = (given: unknown): Partial<GalleryLayout> => {
  if (!isObject(given)) return {};
  const { layoutType, polling, pollTime } = given;
  return {
    ...(layoutType !== undefined && { tiles: Number(layoutType) }),
    ...(polling !== undefined && { polling: String(polling) === '1' }),
    ...(pollTime !== undefined && { pollTime: Number(pollTime) || 0 }),
  };
};
