import { useSignal } from '@preact/signals';
import { Check } from 'lucide';
import { useEffect, useRef, useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { Pager } from '../../ui/moving/Pager';
import { MyAppBar } from '../../ui/pages/MyAppBar';
import { Icon } from '../../ui/small/Icon';
import { PhotoPageViewModel } from './PhotoPageViewModel';
import styles from './photos.module.css';
import { SelectionBar } from './SelectionBar';

/** Shows the selected photos at full size, and lets the user deselect them. */
export default function PicturePreview({ page }: { page: Page<'/PicturePreview'> }) {
  const [model] = useState(() => PhotoPageViewModel.of(page));
  const [photos] = useState(model.selected.value);
  const current = useSignal(0);
  const toolsVisible = useSignal(true);
  const strip = useRef<HTMLDivElement>(null);
  const photo = photos[current.value];
  const isSelected = photo && model.selected.value.includes(photo);

  useEffect(() => {
    strip.current?.children[current.value]?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [current.value]);

  const mark = photo && (
    <button
      type="button"
      class={styles.select}
      aria-label="选择"
      aria-pressed={isSelected}
      onClick={() => model.toggle(photo)}
    >
      <span class={styles.mark}>{isSelected && <Icon icon={Check} size={14} />}</span>
    </button>
  );
  return (
    <div class={styles.preview}>
      <div class={styles.pictures}>
        <Pager
          label="照片"
          count={photos.length}
          index={current}
          page={(index) => <img src={photos[index]?.url} alt={photos[index]?.name} />}
          onPress={() => {
            toolsVisible.value = !toolsVisible.value;
          }}
        />
      </div>
      {toolsVisible.value && (
        <>
          <MyAppBar title="预览" right={mark} />
          <div class={styles.tools}>
            <div ref={strip} class={styles.strip}>
              {photos.map((each, index) => (
                <button
                  key={each}
                  type="button"
                  aria-label={each.name}
                  aria-current={index === current.value}
                  class={model.selected.value.includes(each) ? undefined : styles.deselected}
                  onClick={() => {
                    current.value = index;
                  }}
                >
                  <img src={each.url} alt="" />
                </button>
              ))}
            </div>
            {/* the user may also deselect all photos and return none */}
            <SelectionBar
              photos={model}
              disabled={!photos.length}
              complete={(pictures) => page.close(pictures)}
            />
          </div>
        </>
      )}
    </div>
  );
}
