import { signal } from '@preact/signals';
import type { Page } from '../../core/navigation';
import { loadImage } from '../../platform/web/loadImage';
import { chooseFiles, dataUrl } from '../../platform/web/localFiles';
import { showNotice } from '../../ui/overlays/notice';

export interface Photo {
  name: string;
  url: string;
  file?: File;
}

/** A selected photo as the host app receives it. The URL of a photo from the device is a data URL. */
export interface Picture {
  name: string;
  url: string;
}

type PhotoPage = Pick<Page<'/SelectPhoto'>, 'args' | 'signal'>;

const isPicture = (given: Partial<Picture>): given is Picture =>
  typeof given?.url === 'string' && /^(https?|data:image\/)/.test(given.url);

/**
 * The photos that the user can select, and those that are selected, in the order of selection. The album list, the album and
 * the preview share one instance.
 */
export class PhotoPageViewModel {
  readonly photos = signal<readonly Photo[]>([]);
  readonly selected = signal<readonly Photo[]>([]);

  /** Returns the instance that the previous page passed on. If the host app opened the page, makes a new one. */
  static of({ args, signal }: PhotoPage): PhotoPageViewModel {
    if (args instanceof PhotoPageViewModel) return args;
    const pictures = Array.isArray(args?.pictures) ? args.pictures : [];
    return new PhotoPageViewModel(signal, pictures.filter(isPicture));
  }

  constructor(abortSignal: AbortSignal, given: readonly Picture[] = []) {
    this.#add(given);
    abortSignal.addEventListener('abort', () => {
      for (const { file, url } of this.photos.value) if (file) URL.revokeObjectURL(url);
    });
  }

  /** Lets the user add photos in the system's own dialog, because a web page can't list the photos of the device. */
  addFromDevice = async () => {
    let unreadable = 0;
    for (const file of await chooseFiles('image/*', true)) {
      const url = URL.createObjectURL(file);
      if (await loadImage(url)) {
        this.#add([{ name: file.name, url, file }]);
      } else {
        URL.revokeObjectURL(url);
        unreadable++;
      }
    }
    if (unreadable) void showNotice(`${unreadable}张照片无法使用，请选择JPG或PNG格式`, 'fail');
  };

  toggle(photo: Photo) {
    const selected = this.selected.value;
    this.selected.value = selected.includes(photo)
      ? selected.filter((other) => other !== photo)
      : [...selected, photo];
  }

  selectedPictures(): Promise<Picture[]> {
    return Promise.all(
      this.selected.value.map(async ({ name, url, file }) => ({
        name,
        url: file ? await dataUrl(file) : url,
      })),
    );
  }

  #add(photos: readonly Photo[]) {
    this.photos.value = [...this.photos.value, ...photos];
    this.selected.value = [...this.selected.value, ...photos];
  }
}
