import { loadImage } from '../../platform/web/loadImage';
import { dataUrl } from '../../platform/web/localFiles';

/** The image types that minutes may contain, because every reader's browser can display them. */
const READABLE_TYPE = /^image\/(png|jpeg|gif|webp)$/i;
/** Pasted images are reduced to this width in pixels. */
const MAX_WIDTH = 1280;
/**
 * Larger images aren't displayed, because even a file of a few kilobytes could take hundreds of megabytes of memory.
 */
const MAX_PIXELS = 16_000_000;

/** The attribute that keeps the URL of an image while the image isn't loaded. */
export const UNLOADED_SRC = 'data-src';

/** Whether the image is embedded in its URL, in a format that all readers can display. */
const isEmbedded = (url: string) => READABLE_TYPE.test(/^data:([^;,]*);/i.exec(url)?.[1] ?? '');
export const isImageUrl = (url: string) => /^https?:/i.test(url) || isEmbedded(url);

/**
 * Displays the embedded images of minutes, except very large ones. Images on web servers stay unloaded, because their
 * servers would learn who reads the minutes.
 */
export async function showEmbeddedImages(text: ParentNode) {
  const images = [...text.querySelectorAll(`img[${UNLOADED_SRC}]`)] as HTMLImageElement[];
  await Promise.all(
    images.map(async (image) => {
      const url = image.getAttribute(UNLOADED_SRC) as string;
      const loaded = isEmbedded(url) ? await loadImage(url) : undefined;
      if (!loaded || loaded.naturalWidth * loaded.naturalHeight > MAX_PIXELS) return;
      image.removeAttribute(UNLOADED_SRC);
      image.src = url;
    }),
  );
}

/** Whether the HTML has a pasted image that isn't converted yet. Only this page can display it. */
export const hasUnconvertedImage = (html: string) => /<img[^<>]* src="blob:/.test(html);

/**
 * Converts a pasted image to a data URL that all readers can display, in the format that needs the fewest bytes. Throws
 * if the browser can't decode the image.
 */
export async function toReadableDataUrl(image: HTMLImageElement): Promise<string> {
  await image.decode();
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(1, MAX_WIDTH / naturalWidth);
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(naturalWidth * scale);
  canvas.height = Math.max(1, Math.round(naturalHeight * scale));
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  const encode = async (type: string) =>
    dataUrl(await new Promise<Blob>((done) => canvas.toBlob((blob) => done(blob as Blob), type, 0.8)));
  const candidates = [await encode('image/jpeg'), await encode('image/png')];
  const { src } = image;
  // a `Content-Security-Policy` may forbid to fetch a data URL
  const original = src.startsWith('data:') ? src : await dataUrl(await (await fetch(src)).blob());
  if (scale === 1 && isEmbedded(original)) candidates.push(original);
  return candidates.reduce((shortest, url) => (url.length < shortest.length ? url : shortest));
}
