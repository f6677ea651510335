import { useSignal } from '@preact/signals';
import type { Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { COUNTS } from './liveOptions';

/** Selects which number of viewers a webinar displays. */
export default function SelectLiveInviteInfoPage({ page }: { page: Page<'/SelectLiveInviteInfo'> }) {
  const chosen = useSignal(page.args);
  const leave = () => {
    page.close(chosen.value);
    return true;
  };
  page.onBack = leave;
  const rows = COUNTS.map(({ id, title, subTitle }) => ({
    title,
    subTitle,
    checked: id === chosen.value,
    onPressed() {
      chosen.value = id;
    },
  }));
  return (
    <Panel page={{ close: leave }} title="选择显示内容" back={leave}>
      <RowSection rows={rows} />
    </Panel>
  );
}
