import { useSignal } from '@preact/signals';
import { CycleType } from '../../../api/records/recurrence';
import { cycleNames } from '../../../api/records/recurrenceText';
import { navigation, type Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { givenOrNow } from '../times';

/** Selects how a meeting recurs. */
export default function SelectCycleTypePage({ page }: { page: Page<'/SelectCycleType'> }) {
  const { startTime, cycleType = CycleType.once, cycleInfo = null } = page.args ?? {};
  const type = useSignal<number>(cycleType);
  const rule = useSignal(cycleInfo);
  const names = cycleNames(givenOrNow(startTime));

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
