import { useSignal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { CustomCycle } from '../../../api/records/recurrence';
import {
  customCycleText,
  firstOptions,
  frequencyText,
  weekdayText,
} from '../../../api/records/recurrenceText';
import { WEEKDAYS } from '../../../core/dates';
import type { Page } from '../../../core/navigation';
import type { CustomRule } from '../../../host/protocol';
import { Panel } from '../../../ui/pages/Panel';
import { CalendarSelect } from '../../../ui/pickers/CalendarSelect';
import { CycleTimeSelectTool } from '../../../ui/pickers/CycleTimeSelectTool';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { givenOrNow } from '../times';

const NO_RULE: CustomRule = { cycleInterval: 1, cycleCustomType: CustomCycle.days, cycleCustomOption: [] };

/** Edits a custom recurrence rule. The day of the start time can't be removed from it. */
export default function CustomCyclePage({ page }: { page: Page<'/CustomCycle'> }) {
  const [start] = useState(() => givenOrNow(page.args?.startTime));
  const rule = useSignal({ ...NO_RULE, ...page.args?.cycleInfo });
  const openRow = useSignal<string | undefined>(undefined);
  const { cycleInterval, cycleCustomType: type, cycleCustomOption: options } = rule.value;
  const info = { cycle_interval: cycleInterval, cycle_custom_type: type, cycle_custom_options: options };
  const [weekday = 1] = firstOptions(CustomCycle.weeks, start);
  const [day = 1] = firstOptions(CustomCycle.months, start);

  const change = (more: Partial<CustomRule>) => {
    rule.value = { ...rule.value, ...more };
  };
  const choose = (chosen: CustomCycle) => {
    if (chosen !== type) change({ cycleCustomType: chosen, cycleCustomOption: firstOptions(chosen, start) });
  };
  const setOptions = (chosen: number[]) => change({ cycleCustomOption: chosen });
  /** The unit on the wheel: days, weeks or months. Both monthly rules use months. */
  const unit = Math.min(type, CustomCycle.months);
  const selectFrequency = ([interval, chosen = unit]: number[]) => {
    change({ cycleInterval: interval });
    if (chosen !== unit) choose(chosen);
  };
  const toggleWeekday = (pressed: number) => {
    if (!options.includes(pressed)) setOptions([...options, pressed]);
    else if (pressed !== weekday) setOptions(options.filter((other) => other !== pressed));
  };
  /**
   * The common part of the two rows for days of the month. Pressing the row selects it, and pressing its value edits
   * it.
   */
  const monthRow = (kind: CustomCycle) => ({
    checked: type === kind,
    onOpen: () => choose(kind),
    onPressed: () => {
      choose(kind);
      openRow.value = undefined;
    },
  });
  return (
    <Panel page={page} title="周期" subtitle="选择周期会议的循环方式" back={() => page.close(rule.value)}>
      <RowSection
        title={`循环方式：${customCycleText(info)}`}
        openRow={openRow}
        rows={[
          {
            title: '频率',
            value: frequencyText(info),
            below: () => (
              <CycleTimeSelectTool
                type="frequency"
                values={[cycleInterval, unit]}
                onChange={selectFrequency}
              />
            ),
          },
        ]}
      />
      {type === CustomCycle.weeks && (
        <RowSection
          rows={WEEKDAYS.map((title, at) => ({
            title,
            checked: options.includes(at + 1),
            onPressed: () => toggleWeekday(at + 1),
          }))}
        />
      )}
      {unit === CustomCycle.months && (
        <RowSection
          openRow={openRow}
          rows={[
            {
              title: '日期',
              value: `${day}日`,
              ...monthRow(CustomCycle.months),
              below: () => <CalendarSelect days={options} locked={day} onChange={setOptions} />,
            },
            {
              title: '星期',
              value: weekdayText(
                type === CustomCycle.monthsByWeekday
                  ? options
                  : firstOptions(CustomCycle.monthsByWeekday, start),
              ),
              ...monthRow(CustomCycle.monthsByWeekday),
              below: () => <CycleTimeSelectTool type="week" values={options} onChange={setOptions} />,
            },
          ]}
        />
      )}
    </Panel>
  );
}
