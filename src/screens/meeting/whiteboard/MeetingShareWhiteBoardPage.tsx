import { useSignal } from '@preact/signals';
import { Check } from 'lucide';
import type { Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { CancelButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { Icon } from '../../../ui/small/Icon';
import { bgColors } from './choices';
import styles from './MeetingShareWhiteBoardPage.module.css';
import { BACKGROUNDS, type BoardBackground } from './routes';

/** Chooses the background of a new whiteboard. */
export default function MeetingShareWhiteBoardPage({ page }: { page: Page<'/MeetingShareWhiteBoard'> }) {
  const chosen = useSignal<BoardBackground>('0');
  return (
    <Panel
      page={page}
      title="白板"
      leading={<CancelButton onClick={() => page.close()} />}
      actions={<MyOnlyTextButton onClick={() => page.close(chosen.value)}>创建</MyOnlyTextButton>}
    >
      <fieldset class={styles.backgrounds}>
        <legend>背景颜色</legend>
        <div class={styles.swatches}>
          {Object.values(bgColors).map(({ colour, label }, at) => (
            <button
              key={label}
              type="button"
              class={styles.swatch}
              style={{ background: colour }}
              aria-label={label}
              aria-pressed={chosen.value === BACKGROUNDS[at]}
              onClick={() => {
                chosen.value = BACKGROUNDS[at]!;
              }}
            >
              {chosen.value === BACKGROUNDS[at] && <Icon icon={Check} class={styles.tick} size={32} />}
            </button>
          ))}
        </div>
      </fieldset>
    </Panel>
  );
}
