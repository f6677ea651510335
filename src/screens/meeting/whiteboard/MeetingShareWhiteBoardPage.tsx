import { useSignal } from '@preact/signals';
import type { Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { bgColors } from './choices';
import styles from './MeetingShareWhiteBoardPage.module.css';
import { BACKGROUNDS, type BoardBackground } from './routes';

/** Asks for the background of a new board. */
export default function MeetingShareWhiteBoardPage({ page }: { page: Page<'/MeetingShareWhiteBoard'> }) {
  const chosen = useSignal<BoardBackground>('0');
  return (
    <Panel
      page={page}
      title="白板"
      leading={<MyOnlyTextButton onClick={() => page.close()}>取消</MyOnlyTextButton>}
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
            />
          ))}
        </div>
      </fieldset>
    </Panel>
  );
}
