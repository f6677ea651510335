import { dataUrl } from '../../platform/web/localFiles';

const WIDEST = 1280;
/** The image types that `cleanHtml` keeps for readers. */
const READABLE_TYPES = /^image\/(png|jpeg|gif|webp)$/;

/** Whether a text has a picture that only this page can load yet. */
export const isPictureComing = (html: string) => /<img[^<>]* src="blob:/.test(html);

/** A picture's address with all of it inside: no wider than a screen, and of the kind that is the shortest. */
export async function shrunk(picture: HTMLImageElement): Promise<string> {
  await picture.decode();
  const isWide = picture.naturalWidth > WIDEST;
  const given = await (await fetch(picture.src)).blob();
  const small = await createImageBitmap(given, isWide ? { resizeWidth: WIDEST, resizeQuality: 'high' } : {});
  const canvas = document.createElement('canvas');
  canvas.width = small.width;
  canvas.height = small.height;
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(small, 0, 0);
  small.close();
  const written = (type: string) => new Promise<Blob | null>((done) => canvas.toBlob(done, type, 0.8));
  const kinds = [
    !isWide && READABLE_TYPES.test(given.type) && given,
    await written('image/jpeg'),
    await written('image/png'),
  ];
  const [shortest] = kinds.filter((one): one is Blob => Boolean(one)).sort((a, b) => a.size - b.size);
  return dataUrl(shortest as Blob);
}
