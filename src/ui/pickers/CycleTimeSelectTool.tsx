import { ORDINALS, WEEKDAYS } from '../../core/dates';
import { Wheel, Wheels } from '../moving/Wheel';

interface Props {
  /**
   * - `count`: the number of meetings.
   * - `frequency`: the interval and its unit: 1 for days, 2 for weeks, 3 for months.
   * - `week`: the occurrence of a weekday in the month, where 6 is the last one, and the weekday, where 1 is Monday.
   */
  type: 'count' | 'frequency' | 'week';
  /** The values of the wheels from left to right, counted from 1. */
  values: readonly number[];
  onChange: (values: number[]) => void;
}

const upTo = (count: number) => Array.from({ length: count }, (_, at) => String(at + 1));
const COUNTS = upTo(20);
const INTERVALS = [upTo(60), upTo(20), upTo(12)];
const UNITS = ['天', '周', '月'];

type WheelOptions = [label: string, items: readonly string[]];

function wheelsFor(type: Props['type'], unit = 1): WheelOptions[] {
  if (type === 'count') return [['次', COUNTS]];
  if (type === 'frequency')
    return [
      ['频率', INTERVALS[unit - 1] as string[]],
      ['单位', UNITS],
    ];
  return [
    ['第几个', ORDINALS],
    ['星期', WEEKDAYS],
  ];
}

/** Wheels for the parts of a recurrence. */
export function CycleTimeSelectTool({ type, values, onChange }: Props) {
  const change = (wheel: number, value: number) => {
    // A new unit resets the interval.
    if (type === 'frequency' && wheel === 1) onChange([1, value]);
    else onChange(values.map((old, at) => (at === wheel ? value : old)));
  };
  return (
    <Wheels>
      {wheelsFor(type, values[1]).map(([label, items], wheel) => (
        <Wheel
          key={label}
          label={label}
          unit={type === 'count' ? '次' : undefined}
          items={items}
          index={(values[wheel] ?? 1) - 1}
          onChange={(index) => change(wheel, index + 1)}
        />
      ))}
    </Wheels>
  );
}
