import { Plus } from 'lucide';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import { PhotoPageViewModel } from './PhotoPageViewModel';
import styles from './photos.module.css';
import { SelectionBar } from './SelectionBar';

/** The photos of an album. It opens at the end, where the newest are. */
export default function SelectPhoto({ page }: { page: Page<'/SelectPhoto'> }) {
  const [model] = useState(() => PhotoPageViewModel.of(page));
  const end = useRef<HTMLButtonElement>(null);
  const photos = model.photos.value;
  const selected = model.selected.value;
  useLayoutEffect(() => end.current?.scrollIntoView(), []);

  const preview = async () => {
    const pictures = await navigation.open('/PicturePreview', model);
    if (pictures) page.close(pictures);
  };
  return (
    <TitledPage title="照片">
      <div class={styles.album}>
        <div class={styles.grid}>
          {photos.map((photo) => (
            <button
              key={photo}
              type="button"
              aria-label={photo.name}
              aria-pressed={selected.includes(photo)}
              onClick={() => model.toggle(photo)}
            >
              <img src={photo.url} alt="" loading="lazy" decoding="async" />
              <span class={styles.mark}>{selected.indexOf(photo) + 1 || ''}</span>
            </button>
          ))}
          <button ref={end} type="button" aria-label="从设备中选择" onClick={model.addFromDevice}>
            <Icon icon={Plus} size={32} />
          </button>
        </div>
        <SelectionBar
          photos={model}
          disabled={!selected.length}
          complete={(pictures) => page.close(pictures)}
        >
          <MyOnlyTextButton disabled={!selected.length} onClick={preview}>
            预览
          </MyOnlyTextButton>
        </SelectionBar>
      </div>
    </TitledPage>
  );
}
