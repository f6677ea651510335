import { useSignal } from '@preact/signals';
import { Check } from 'lucide';
import { useEffect, useRef, useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { Pager } from '../../ui/moving/Pager';
import { MyAppBar } from '../../ui/pages/MyAppBar';
import { Icon } from '../../ui/small/Icon';
import { ChoiceBar } from './ChoiceBar';
import { PhotoPageViewModel } from './PhotoPageViewModel';
import styles from './photos.module.css';

/** The chosen photos at full size; here they can be left out again. */
export default function PicturePreview({ page }: { page: Page<'/PicturePreview'> }) {
  const [choice] = useState(() => PhotoPageViewModel.of(page));
  const [photos] = useState(choice.chosen.value);
  const current = useSignal(0);
  const toolsVisible = useSignal(true);
  const strip = useRef<HTMLDivElement>(null);
  const photo = photos[current.value];
  const isChosen = photo && choice.chosen.value.includes(photo);

  useEffect(() => {
    strip.current?.children[current.value]?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [current.value]);

  const mark = photo && (
    <button
      type="button"
      class={styles.mark}
      aria-label="选择"
      aria-pressed={isChosen}
      onClick={() => choice.toggle(photo)}
    >
      {isChosen && <Icon icon={Check} size={14} />}
    </button>
  );
  return (
    <div class={styles.preview}>
      <div class={styles.pictures}>
        <Pager
          label="照片"
          count={photos.length}
          index={current}
          page={(at) => <img src={photos[at]?.url} alt={photos[at]?.name} />}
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
              {photos.map((each, at) => (
                <button
                  key={each}
                  type="button"
                  aria-label={each.name}
                  aria-current={at === current.value}
                  class={choice.chosen.value.includes(each) ? undefined : styles.leftOut}
                  onClick={() => {
                    current.value = at;
                  }}
                >
                  <img src={each.url} alt="" />
                </button>
              ))}
            </div>
            <ChoiceBar choice={choice} complete={(pictures) => page.close(pictures)} />
          </div>
        </>
      )}
    </div>
  );
}
