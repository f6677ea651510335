import { useSignal } from '@preact/signals';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { HeaderTitle } from '../../../ui/small/HeaderTitle';
import styles from './WaterMarkSetPage.module.css';

const SEVERAL_LINES = 2;
const MODES = [
  { title: '单行', mode: 1 },
  { title: '多行', mode: SEVERAL_LINES },
];

/** Chooses how the viewer's name is shown as a watermark over a share. */
export default function WaterMarkSetPage({ page }: { page: Page<'/WaterMarkSet'> }) {
  const chosen = useSignal(page.args.waterMarkMode);
  const marks = Array.from(
    { length: chosen.value === SEVERAL_LINES ? 12 : 1 },
    () => userDefault.userName.value,
  );
  return (
    <Panel
      page={page}
      title="水印选项"
      leading={<CancelButton onClick={() => page.close()} />}
      actions={<MyOnlyTextButton onClick={() => page.close(chosen.value)}>确定</MyOnlyTextButton>}
    >
      <RowSection
        title="选择水印样式"
        rows={MODES.map(({ title, mode }) => ({
          title,
          checked: chosen.value === mode,
          onPressed: () => {
            chosen.value = mode;
          },
        }))}
      />
      <HeaderTitle>水印示例如下</HeaderTitle>
      <div class={styles.sample} role="img" aria-label="水印示例">
        {marks.map((name, at) => (
          <span key={at}>{name}</span>
        ))}
      </div>
    </Panel>
  );
}
