import { Plus } from 'lucide';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import { ChoiceBar } from './ChoiceBar';
import { PhotoPageViewModel } from './PhotoPageViewModel';
import styles from './photos.module.css';

/** The photos of an album, the newest at the end, where it opens. */
export default function SelectPhoto({ page }: { page: Page<'/SelectPhoto'> }) {
  const [choice] = useState(() => PhotoPageViewModel.of(page));
  const end = useRef<HTMLButtonElement>(null);
  const photos = choice.photos.value;
  const chosen = choice.chosen.value;
  useLayoutEffect(() => end.current?.scrollIntoView(), []);

  const preview = async () => {
    const pictures = await navigation.open('/PicturePreview', choice);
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
              aria-pressed={chosen.includes(photo)}
              onClick={() => choice.toggle(photo)}
            >
              <img src={photo.url} alt="" loading="lazy" decoding="async" />
              <span class={styles.mark}>{chosen.indexOf(photo) + 1 || ''}</span>
            </button>
          ))}
          <button ref={end} type="button" aria-label="从设备中选择" onClick={choice.addFromDevice}>
            <Icon icon={Plus} size={32} />
          </button>
        </div>
        <ChoiceBar choice={choice} complete={(pictures) => page.close(pictures)}>
          <MyOnlyTextButton disabled={!chosen.length} onClick={preview}>
            预览
          </MyOnlyTextButton>
        </ChoiceBar>
      </div>
    </TitledPage>
  );
}
