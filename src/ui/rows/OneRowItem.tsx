import { useSignal } from '@preact/signals';
import { Check, ChevronRight } from 'lucide';
import type { ComponentChildren } from 'preact';
import { MyTextField, type TextFieldProps } from '../fields/MyTextField';
import { HeaderTitle } from '../small/HeaderTitle';
import { Icon } from '../small/Icon';
import styles from './OneRowItem.module.css';
import { MySwitch, type SwitchRow } from './SwitchRow';
import { RightText, type RowTexts, Titles } from './Texts';
import { type SharedOpenRow, Value, type ValueRow } from './ValueRow';

/** An option of a list in which one is ticked. */
interface OptionRow extends RowTexts {
  checked: boolean;
  onPressed: () => void;
}
interface ActionRow extends RowTexts {
  onPressed: () => void;
  /** The row does something itself instead of opening a page. It is red and has no arrow. */
  isAction?: boolean;
}
interface InputRow extends RowTexts, Omit<TextFieldProps, 'label' | 'class'> {}

/** The properties of a row decide its kind: switch, option, action, value, text field, or only texts. */
export type RowItem = RowTexts | SwitchRow | OptionRow | ActionRow | ValueRow | InputRow;

const Option = (row: OptionRow) => (
  <button
    type="button"
    aria-pressed={row.checked}
    data-autofocus={row.checked || undefined}
    class={styles.row}
    onClick={row.onPressed}
  >
    <Titles {...row} />
    <RightText {...row} />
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
    <Titles {...row} />
    <RightText {...row} />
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

/** A row of a settings page. */
export function OneRowItem(row: RowItem & SharedOpenRow) {
  if ('switchOn' in row) return <MySwitch {...row} />;
  if ('value' in row) return <Value {...row} />;
  if ('checked' in row) return <Option {...row} />;
  if ('onPressed' in row) return <Action {...row} />;
  if ('text' in row) return <Input {...row} />;
  return (
    <div class={styles.row}>
      <Titles {...row} />
      <RightText {...row} />
    </div>
  );
}

interface SectionProps extends SharedOpenRow {
  title?: string;
  /** `false` leaves a row out. */
  rows?: readonly (RowItem | false | undefined)[];
  /** A text below the rows. */
  note?: string;
  /** Other content, on the same background below the rows. */
  children?: ComponentChildren;
}

/** A group of rows with a caption. At most one row has its picker open. */
export function RowSection({ title, rows = [], note, openRow, children }: SectionProps) {
  const ownOpenRow = useSignal<string | undefined>(undefined);
  const shown = rows.filter((row): row is RowItem => Boolean(row));
  return (
    <section class={`${styles.section} ${title ? '' : styles.plain}`}>
      {title && <HeaderTitle>{title}</HeaderTitle>}
      <div class={styles.rows} data-uncropped>
        {shown.map((row) => (
          <OneRowItem key={row.key ?? row.title} {...row} openRow={openRow ?? ownOpenRow} />
        ))}
        {children}
      </div>
      {note && <p class={styles.note}>{note}</p>}
    </section>
  );
}
