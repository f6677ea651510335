import { useSignal } from '@preact/signals';
import { CycleType, cycleNames } from '../../../api/records/recurrence';
import { fromNormal } from '../../../core/dates';
import { navigation, type Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';

/** Chooses how a meeting comes again. */
export default function SelectCycleTypePage({ page }: { page: Page<'/SelectCycleType'> }) {
  const { startTime } = page.args;
  const type = useSignal(page.args.cycleType);
  const rule = useSignal(page.args.cycleInfo ?? null);
  const names = cycleNames(fromNormal(startTime) as Date);

  const choose = (chosen: CycleType) => {
    type.value = chosen;
  };
  const customize = async () => {
    const before = type.value;
    choose(CycleType.custom);
    rule.value = (await navigation.open('/CustomCycle', { cycleInfo: rule.value, startTime })) ?? rule.value;
    if (!rule.value) choose(before);
  };
  return (
    <Panel page={page} title="重复" back={() => page.close({ cycleType: type.value, cycleInfo: rule.value })}>
      <RowSection
        title="选择循环周期"
        rows={names.map((title, cycle) =>
          cycle === CycleType.custom
            ? { title, rightTitle: rule.value ? '已配置循环周期' : '', onPressed: customize }
            : { title, checked: cycle === type.value, onPressed: () => choose(cycle) },
        )}
        note={`已选择 ${names[type.value] ?? names[0]}`}
      />
    </Panel>
  );
}
