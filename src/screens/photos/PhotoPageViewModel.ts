import { signal } from '@preact/signals';
import type { Page } from '../../core/navigation';
import { chooseFiles, dataUrl } from '../../platform/web/localFiles';

export interface Photo {
  name: string;
  url: string;
  file?: File;
}

/** A chosen photo as the host gets it; the address of one from the device is its content. */
export interface Picture {
  name: string;
  url: string;
}

type ChoicePage = Pick<Page<'/SelectPhoto'>, 'args' | 'signal'>;

const isPicture = (given: Partial<Picture>): given is Picture =>
  typeof given?.url === 'string' && /^(https?|data:image\/)/.test(given.url);

/** The photos on offer and those chosen, in order. The pages of one choice share it. */
export class PhotoPageViewModel {
  readonly photos = signal<readonly Photo[]>([]);
  readonly chosen = signal<readonly Photo[]>([]);

  /** The choice that a page belongs to; a page that the host opened begins one. */
  static of({ args, signal }: ChoicePage): PhotoPageViewModel {
    if (args instanceof PhotoPageViewModel) return args;
    const pictures = Array.isArray(args?.pictures) ? args.pictures : [];
    return new PhotoPageViewModel(signal, pictures.filter(isPicture));
  }

  constructor(abortSignal: AbortSignal, given: readonly Picture[] = []) {
    this.#offer(given);
    abortSignal.addEventListener('abort', () => {
      for (const { file, url } of this.photos.value) if (file) URL.revokeObjectURL(url);
    });
  }

  /** Lets the user choose from the device's own library: a web page cannot list it. */
  addFromDevice = async () => {
    const files = (await chooseFiles('image/*', true)).filter(({ type }) => type.startsWith('image/'));
    this.#offer(files.map((file) => ({ name: file.name, url: URL.createObjectURL(file), file })));
  };

  toggle(photo: Photo) {
    const chosen = this.chosen.value;
    this.chosen.value = chosen.includes(photo)
      ? chosen.filter((other) => other !== photo)
      : [...chosen, photo];
  }

  selectedPictures(): Promise<Picture[]> {
    return Promise.all(
      this.chosen.value.map(async ({ name, url, file }) => ({ name, url: file ? await dataUrl(file) : url })),
    );
  }

  #offer(photos: readonly Photo[]) {
    this.photos.value = [...this.photos.value, ...photos];
    this.chosen.value = [...this.chosen.value, ...photos];
  }
}
