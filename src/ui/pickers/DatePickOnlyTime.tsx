import { twoDigits } from '../../core/dates';
import { Wheel, Wheels } from '../moving/Wheel';
import { durationOf } from './limits';
import { showPicker } from './picker';

interface Props {
  /** The whole duration; one of a day or more stays as long as nobody turns a wheel. */
  minutes: number;
  onChange: (minutes: number) => void;
  units?: readonly [hours: string, minutes: string];
}

const HOURS = Array.from({ length: 24 }, (_, hour) => String(hour));
const MINUTES = Array.from({ length: 60 }, (_, minute) => twoDigits(minute));

/** Two wheels for a duration; it is never 0. */
export function DatePickOnlyTime({ minutes, onChange, units: [hours, rest] = ['小时', '分钟'] }: Props) {
  const [hour, minute] = [Math.min(HOURS.length - 1, Math.floor(minutes / 60)), minutes % 60];
  const turn = (hour: number, minute: number) => onChange(durationOf(hour, minute));
  return (
    <Wheels>
      <Wheel label={hours} unit={hours} items={HOURS} index={hour} onChange={(next) => turn(next, minute)} />
      <Wheel label={rest} unit={rest} items={MINUTES} index={minute} onChange={(next) => turn(hour, next)} />
    </Wheels>
  );
}

/** The same above the page, for a TV. Answers nothing when it was left. */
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
