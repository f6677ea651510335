/**
 * Loads an image without showing it. Returns `undefined` if the browser can't display it, for example a HEIC photo.
 * The browser reads only the header, so that the size of a very large image can be checked before it takes memory.
 */
export function loadImage(url: string): Promise<HTMLImageElement | undefined> {
  const image = new Image();
  return new Promise((resolve) => {
    image.onload = () => resolve(image);
    image.onerror = () => resolve(undefined);
    image.src = url;
  });
}
