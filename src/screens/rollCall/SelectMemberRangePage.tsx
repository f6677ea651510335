import { useSignal } from '@preact/signals';
import type { Page } from '../../core/navigation';
import { Panel } from '../../ui/pages/Panel';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { RANGES, USUAL_RANGE } from './ranges';

/** Chooses whom a webinar's roll call asks. */
export default function SelectMemberRangePage({ page }: { page: Page<'/SelectMemberRangePage'> }) {
  const { isMeeting, memberSelected = USUAL_RANGE } = page.args ?? {};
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
  const choice = <RowSection title="选择参与签到的范围" rows={rows} note={`已选择  ${range.value}`} />;
  return isMeeting ? (
    <Panel page={page} title="参会范围" back={done}>
      {choice}
    </Panel>
  ) : (
    <TitledPage title="参会范围">{choice}</TitledPage>
  );
}
