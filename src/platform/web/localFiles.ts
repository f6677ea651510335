import { clock } from '../../core/clock';

/**
 * The input whose dialog is open. Without this reference, the browser might delete it before the user has chosen a
 * file.
 */
let openInput: HTMLInputElement | undefined;

/**
 * Lets the user choose files. Large files, and those from a cloud, may arrive long after the dialog has closed. Returns
 * no files if the user cancels. In browsers without a `cancel` event, the promise stays pending then.
 */
export function chooseFiles(accept: string, multiple = false): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  openInput = input;
  return new Promise((resolve) => {
    const end = () => {
      if (openInput === input) openInput = undefined;
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', end);
    input.addEventListener('cancel', end);
    input.click();
  });
}

/** Reads a file as a data URL. */
export const dataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Saves a file as a download of the browser. */
export function download(name: string, file: Blob) {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href, download: name }).click();
  clock.after(60_000, () => URL.revokeObjectURL(href));
}
