import { clock } from '../../core/clock';

/** Lets people choose files of the device; none when they change their mind. */
export function chooseFiles(accept: string, multiple = false): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  return new Promise((chosen) => {
    const end = () => chosen([...(input.files ?? [])]);
    input.onchange = end;
    input.addEventListener('cancel', end);
    input.click();
  });
}

/** What a file holds, as an address of its own. */
export const dataUrl = (file: Blob) =>
  new Promise<string>((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => done(reader.result as string);
    reader.onerror = () => failed(reader.error);
    reader.readAsDataURL(file);
  });

/** Puts a file among the browser's downloads. */
export function download(name: string, file: Blob) {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href, download: name }).click();
  clock.after(60_000, () => URL.revokeObjectURL(href));
}
