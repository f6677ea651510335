import type { Signal } from '@preact/signals';
import { useRef, useState } from 'preact/hooks';
import { clock } from '../../core/clock';
import { daysInMonth } from '../../core/dates';
import { Wheel, Wheels } from '../moving/Wheel';
import { showPicker } from './picker';
import { partsOf, turnWheel } from './startTimes';

const YEARS_AHEAD = 100;

function EditTimeSelectTool({ chosen }: { chosen: Signal<Date> }) {
  const parts = partsOf(chosen.value);
  const chosenParts = useRef<number[]>([...parts]);
  const [thisYear] = useState(new Date(clock.now()).getFullYear());
  const [firstYear] = useState(Math.min(thisYear, parts[0]));
  const wheels: [unit: string, first: number, last: number][] = [
    ['年', firstYear, thisYear + YEARS_AHEAD],
    ['月', 1, 12],
    ['日', 1, daysInMonth(parts[0], parts[1])],
    ['时', 0, 23],
    ['分', 0, 59],
  ];
  return (
    <Wheels>
      {wheels.map(([unit, first, last], part) => (
        <Wheel
          key={unit}
          label={unit}
          items={Array.from({ length: last - first + 1 }, (_, at) => `${first + at}${unit}`)}
          index={(parts[part] as number) - first}
          onChange={(index, isByKey) => {
            chosenParts.current[part] = first + index;
            chosen.value = turnWheel(chosen.value, chosenParts.current, part, clock.now());
            // a key that finds no further item moves the focus, so it doesn't choose anything
            if (isByKey) chosenParts.current = [...partsOf(chosen.value)];
          }}
        />
      ))}
    </Wheels>
  );
}

/**
 * Asks for the start of a meeting, at least half an hour from now. `start` itself may be earlier. Returns a whole
 * minute, or `undefined` if the user cancels.
 */
export async function showEditTimeSelect(start: Date): Promise<Date | undefined> {
  const first = new Date(start);
  first.setSeconds(0, 0);
  return showPicker('选择时间', first, (chosen) => <EditTimeSelectTool chosen={chosen} />);
}
