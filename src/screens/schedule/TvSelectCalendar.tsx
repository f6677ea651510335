import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { formatToNormal, fromNormal, twoDigits } from '../../core/dates';
import type { Page } from '../../core/navigation';
import { Wheel, Wheels } from '../../ui/moving/Wheel';
import { showNotice } from '../../ui/overlays/notice';
import { CustomCalendar } from '../../ui/pickers/CustomCalendar';
import { PickerSheet } from '../../ui/pickers/picker';
import { firstAllowedStart, isAllowedStart, toHour12, toHour24 } from '../../ui/pickers/startTimes';

interface Props {
  chosen: Date;
  onChange: (date: Date) => void;
}

const DAYS_AHEAD = 15;
const numberLabels = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, at) => twoDigits(first + at));
const HOURS = numberLabels(1, 12);
const MINUTES = numberLabels(0, 59);

const timeOn = (day: Date, hour: number, minute: number) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute);

function TvSelectTime({ chosen, onChange }: Props) {
  const [hour, minute] = [chosen.getHours(), chosen.getMinutes()];
  const isPm = hour >= 12;
  const changeTime = (hour: number, minute: number) => onChange(timeOn(chosen, hour, minute));
  return (
    <Wheels>
      <Wheel
        label="时"
        items={HOURS}
        index={toHour12(hour) - 1}
        onChange={(index) => changeTime(toHour24(index + 1, isPm), minute)}
      />
      <Wheel label="分" items={MINUTES} index={minute} onChange={(index) => changeTime(hour, index)} />
      <Wheel
        label="上午或下午"
        items={['上午', '下午']}
        index={isPm ? 1 : 0}
        onChange={(index) => changeTime(toHour24(toHour12(hour), index === 1), minute)}
      />
    </Wheels>
  );
}

/** Selects the start time of a meeting, first the day and then the time. It must be more than 30 minutes from now. */
export default function TvSelectCalendar({ page }: { page: Page<'/TvSelectCalendar'> }) {
  const now = useSignal(clock.now());
  useEffect(() => {
    clock.every(1000, () => (now.value = clock.now()), page.signal);
  }, []);
  const selected = useSignal(fromNormal(page.args));
  // The default is the earliest possible time, which follows the clock.
  const chosen = selected.value ?? firstAllowedStart(now.value);
  const isDateStep = useSignal(true);
  const confirm = () => {
    if (isDateStep.value) isDateStep.value = false;
    else if (isAllowedStart(chosen, now.value)) page.close(formatToNormal(chosen));
    else showNotice('请选择大于当前30分钟的时间');
  };
  const choose = (date: Date) => {
    selected.value = date;
  };
  return (
    <PickerSheet
      key={isDateStep.value}
      title={isDateStep.value ? '选择日期' : '选择时间'}
      onCancel={() => page.close()}
      onConfirm={confirm}
    >
      {isDateStep.value ? (
        <CustomCalendar
          first={new Date(now.value)}
          last={new Date(now.value + DAYS_AHEAD * 86_400_000)}
          chosen={chosen}
          onChange={(day) => choose(timeOn(day, chosen.getHours(), chosen.getMinutes()))}
        />
      ) : (
        <TvSelectTime chosen={chosen} onChange={choose} />
      )}
    </PickerSheet>
  );
}
