import { useSignal } from '@preact/signals';
import { Check, ChevronRight } from 'lucide';
import type { ComponentChildren } from 'preact';
import { MyTextField, type TextFieldProps } from '../fields/MyTextField';
import { HeaderTitle } from '../small/HeaderTitle';
import { Icon } from '../small/Icon';
import styles from './OneRowItem.module.css';
import { MySwitch, type SwitchRow } from './SwitchRow';
import { type Labelled, Right, Texts } from './Texts';
import { type Opened, Value, type ValueRow } from './ValueRow';

/** One of several to choose from. */
interface OptionRow extends Labelled {
  checked: boolean;
  onPressed: () => void;
}
interface ActionRow extends Labelled {
  onPressed: () => void;
  /** An action of its own, in red and without an arrow, in place of a way to another page. */
  isAction?: boolean;
}
interface InputRow extends Labelled, Omit<TextFieldProps, 'label' | 'class'> {}

/** A row is what it has: a switch, a tick, something to press, a text field, or only texts. */
export type RowItem = Labelled | SwitchRow | OptionRow | ActionRow | ValueRow | InputRow;

const Option = (row: OptionRow) => (
  <button
    type="button"
    aria-pressed={row.checked}
    data-autofocus={row.checked || undefined}
    class={styles.row}
    onClick={row.onPressed}
  >
    <Texts {...row} />
    <Right {...row} />
    {row.checked && <Icon icon={Check} class={styles.tick} />}
  </button>
);

const Action = (row: ActionRow) => (
  <button
    type="button"
    class={`${styles.row} ${row.isAction ? styles.action : ''}`}
    data-harm={row.isAction || undefined}
    onClick={() => row.onPressed()}
  >
    <Texts {...row} />
    <Right {...row} />
    {!row.isAction && <Icon icon={ChevronRight} class={styles.arrow} />}
  </button>
);

const Input = ({ title, subTitle, rightTitle, ...field }: InputRow) => (
  <div class={styles.row}>
    <span class={styles.title}>{title}</span>
    <MyTextField isShowClear {...field} label={title} />
    {rightTitle}
  </div>
);

/** One row of a settings-like page. */
export function OneRowItem(row: RowItem & Opened) {
  if ('switchOn' in row) return <MySwitch {...row} />;
  if ('value' in row) return <Value {...row} />;
  if ('checked' in row) return <Option {...row} />;
  if ('onPressed' in row) return <Action {...row} />;
  if ('text' in row) return <Input {...row} />;
  return (
    <div class={styles.row}>
      <Texts {...row} />
      <Right {...row} />
    </div>
  );
}

interface SectionProps extends Opened {
  title?: string;
  /** Rows that are not there now may be `false`. */
  rows?: readonly (RowItem | false | undefined)[];
  /** A note below the rows. */
  note?: string;
  /** What is no row, on the same ground below them. */
  children?: ComponentChildren;
}

/** A captioned group of rows, of which one at a time is open beneath. */
export function RowSection({ title, rows = [], note, opened, children }: SectionProps) {
  const own = useSignal<string | undefined>(undefined);
  const shown = rows.filter((row): row is RowItem => Boolean(row));
  return (
    <section class={`${styles.section} ${title ? '' : styles.plain}`}>
      {title && <HeaderTitle>{title}</HeaderTitle>}
      <div class={styles.rows}>
        {shown.map((row) => (
          <OneRowItem key={row.key ?? row.title} {...row} opened={opened ?? own} />
        ))}
        {children}
      </div>
      {note && <p class={styles.note}>{note}</p>}
    </section>
  );
}
