import { twoDigits } from '../../core/dates';
import { Wheel, Wheels } from '../moving/Wheel';
import { showPicker } from './picker';
import { durationOf } from './startTimes';

interface Props {
  /** A duration of a day or more doesn't fit on the wheels, but it only changes when the user turns one. */
  minutes: number;
  onChange: (minutes: number) => void;
  units?: readonly [hours: string, minutes: string];
}

const HOURS = Array.from({ length: 24 }, (_, hour) => String(hour));
const MINUTES = Array.from({ length: 60 }, (_, minute) => twoDigits(minute));

/** Two wheels for a duration of at least one minute. */
export function DatePickOnlyTime({
  minutes,
  onChange,
  units: [hourUnit, minuteUnit] = ['小时', '分钟'],
}: Props) {
  const [hour, minute] = [Math.min(HOURS.length - 1, Math.floor(minutes / 60)), minutes % 60];
  const change = (hour: number, minute: number) => onChange(durationOf(hour, minute));
  return (
    <Wheels>
      <Wheel
        label={hourUnit}
        unit={hourUnit}
        items={HOURS}
        index={hour}
        onChange={(next) => change(next, minute)}
      />
      <Wheel
        label={minuteUnit}
        unit={minuteUnit}
        items={MINUTES}
        index={minute}
        onChange={(next) => change(hour, next)}
      />
    </Wheels>
  );
}

/** Opens the two wheels in a sheet, for a TV. Returns the minutes, or `undefined` if the user cancels. */
export const showTvTimePick = (minutes: number) =>
  showPicker('选择时长', minutes, (chosen) => (
    <DatePickOnlyTime
      minutes={chosen.value}
      units={['时', '分']}
      onChange={(next) => {
        chosen.value = next;
      }}
    />
  ));
