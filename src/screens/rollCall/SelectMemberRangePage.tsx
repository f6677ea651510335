import { useSignal } from '@preact/signals';
import type { Page } from '../../core/navigation';
import { Panel } from '../../ui/pages/Panel';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { DEFAULT_RANGE, RANGES } from './ranges';

/** Selects who takes part in the roll call of a webinar. */
export default function SelectMemberRangePage({ page }: { page: Page<'/SelectMemberRangePage'> }) {
  const { isMeeting, memberSelected = DEFAULT_RANGE } = page.args ?? {};
  const range = useSignal<string>(memberSelected);
  const done = () => page.close(range.value);
  page.onBack = () => {
    done();
    return true;
  };
  const rows = RANGES.map((title) => ({
    title,
    checked: title === range.value,
    onPressed: () => {
      range.value = title;
    },
  }));
  const ranges = <RowSection title="选择参与签到的范围" rows={rows} note={`已选择  ${range.value}`} />;
  return isMeeting ? (
    <Panel page={page} title="参会范围" back={done}>
      {ranges}
    </Panel>
  ) : (
    <TitledPage title="参会范围">{ranges}</TitledPage>
  );
}
