import { useSignal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { CycleEnd } from '../../../api/records/recurrence';
import { formatToNormal4, fromNormal } from '../../../core/dates';
import type { Page } from '../../../core/navigation';
import { Panel } from '../../../ui/pages/Panel';
import { CustomCalendar } from '../../../ui/pickers/CustomCalendar';
import { CycleTimeSelectTool } from '../../../ui/pickers/CycleTimeSelectTool';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { givenOrNow } from '../times';

const MAX_LENGTH_MS = 366 * 24 * 3600_000;

/** Selects the end of a series: a last day, or a number of meetings. */
export default function CycleEndTimePage({ page }: { page: Page<'/CycleEndTime'> }) {
  const { defaultEndTime, startTime, cycleEnd } = page.args ?? {};
  const [start] = useState(() => givenOrNow(startTime));
  const defaultEnd = fromNormal(defaultEndTime) ?? start;
  const isEndGiven = Array.isArray(cycleEnd) && Number.isFinite(cycleEnd[1]);
  const [givenKind, value] = isEndGiven ? cycleEnd : [CycleEnd.day, defaultEnd.getTime()];
  const kind = useSignal(givenKind);
  const day = useSignal(givenKind === CycleEnd.day ? new Date(value) : defaultEnd);
  const count = useSignal(givenKind === CycleEnd.count ? value : 1);
  const isByCount = kind.value === CycleEnd.count;

  const choose = (chosen: CycleEnd) => {
    kind.value = chosen;
  };
  const done = () => {
    const lastSecond = new Date(day.value).setHours(23, 59, 59, 0);
    page.close(isByCount ? [CycleEnd.count, count.value] : [CycleEnd.day, lastSecond]);
  };
  return (
    <Panel page={page} title="结束于" back={done}>
      <RowSection
        title={`循环结束于 ${isByCount ? `${count.value}次后` : formatToNormal4(day.value)}`}
        rows={[
          {
            title: '某日',
            value: formatToNormal4(day.value),
            checked: !isByCount,
            onPressed: () => choose(CycleEnd.day),
            below: () => (
              <CustomCalendar
                first={start}
                last={new Date(start.getTime() + MAX_LENGTH_MS)}
                chosen={day.value}
                onChange={(chosen) => {
                  day.value = chosen;
                  choose(CycleEnd.day);
                }}
              />
            ),
          },
          {
            title: '选定的循环次数',
            value: `${count.value}`,
            checked: isByCount,
            onPressed: () => choose(CycleEnd.count),
            below: () => (
              <CycleTimeSelectTool
                type="count"
                values={[count.value]}
                onChange={([chosen = 1]) => {
                  count.value = chosen;
                  choose(CycleEnd.count);
                }}
              />
            ),
          },
        ]}
      />
    </Panel>
  );
}
