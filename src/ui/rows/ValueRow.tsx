import { type Signal, useSignal } from '@preact/signals';
import { Check } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { Icon } from '../small/Icon';
import styles from './OneRowItem.module.css';
import { type RowTexts, Titles } from './Texts';

/** A row that shows its value as a button. */
export interface ValueRow extends RowTexts {
  value: string;
  /** Renders the picker that opens below the row, for example wheels. */
  below?: () => ComponentChildren;
  onOpen?: () => void;
  /** For an option with a value: a click on the row ticks it, a click on the value opens the picker. */
  checked?: boolean;
  onPressed?: () => void;
}

export interface SharedOpenRow {
  /** The key of the row whose picker is open. Rows that share this signal have one open picker at most. */
  openRow?: Signal<string | undefined>;
}

function OpenPicker({ children, close }: { children: ComponentChildren; close: () => void }) {
  const block = useRef<HTMLDivElement>(null);
  useEffect(() => {
    block.current?.scrollIntoView({ block: 'nearest' });
    return close;
  }, []);
  /** Arrow keys turn the wheels, so Enter and Escape close the picker. */
  const onKeyDown = (event: KeyboardEvent) => {
    const isWheel = (event.target as Element).matches('[role=spinbutton]');
    if (!isWheel || !/^(Enter|Escape)$/.test(event.key)) return;
    event.preventDefault();
    close();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it handles keys for its wheels
    <div ref={block} class={styles.below} onKeyDown={onKeyDown}>
      {children}
    </div>
  );
}

export function Value({
  value,
  below,
  onOpen,
  checked,
  onPressed,
  openRow,
  ...texts
}: ValueRow & SharedOpenRow) {
  const ownOpenRow = useSignal<string | undefined>(undefined);
  const open = openRow ?? ownOpenRow;
  const key = texts.key ?? texts.title;
  const isOpen = Boolean(below) && open.value === key;
  const close = () => {
    if (open.value === key) open.value = undefined;
  };
  const press = () => {
    if (!below) return onPressed?.();
    if (isOpen) return close();
    open.value = key;
    onOpen?.();
  };
  const valueClass = `${styles.value} ${isOpen ? styles.open : ''}`;
  const expanded = below && isOpen;
  return (
    <>
      {checked === undefined ? (
        <button type="button" class={styles.row} aria-expanded={expanded} onClick={press}>
          <Titles {...texts} />
          <span class={valueClass}>{value}</span>
        </button>
      ) : (
        <div class={`${styles.row} ${styles.split}`}>
          <button
            type="button"
            aria-pressed={checked}
            data-autofocus={checked || undefined}
            onClick={onPressed}
          >
            <span class={styles.mark}>{checked && <Icon icon={Check} class={styles.tick} />}</span>
            <Titles {...texts} />
          </button>
          <button type="button" class={valueClass} aria-expanded={expanded} onClick={press}>
            {value}
          </button>
        </div>
      )}
      {isOpen && <OpenPicker close={close}>{below?.()}</OpenPicker>}
    </>
  );
}
