import { type Signal, useSignal } from '@preact/signals';
import { Check } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { Icon } from '../small/Icon';
import styles from './OneRowItem.module.css';
import { type Labelled, Texts } from './Texts';

/** Shows its value as a button. */
export interface ValueRow extends Labelled {
  value: string;
  /** What opens beneath the row to change the value: wheels, a calendar. */
  below?: () => ComponentChildren;
  onOpen?: () => void;
  /** One of several to choose from: pressing the row chooses it, pressing the value opens. */
  checked?: boolean;
  onPressed?: () => void;
}

export interface Opened {
  /** The key of the row that is open beneath, of all that share this signal. */
  opened?: Signal<string | undefined>;
}

function Below({ children, close }: { children: ComponentChildren; close: () => void }) {
  const block = useRef<HTMLDivElement>(null);
  useEffect(() => {
    block.current?.scrollIntoView({ block: 'nearest' });
    return close;
  }, []);
  /** Wheels take the arrow keys: who has turned them leaves with Enter or a step back. */
  const leave = (event: KeyboardEvent) => {
    const isWheel = (event.target as Element).matches('[role=spinbutton]');
    if (!isWheel || !/^(Enter|Escape)$/.test(event.key)) return;
    event.preventDefault();
    close();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its keys belong to the wheels
    <div ref={block} class={styles.below} onKeyDown={leave}>
      {children}
    </div>
  );
}

export function Value({ value, below, onOpen, checked, onPressed, opened, ...texts }: ValueRow & Opened) {
  const own = useSignal<string | undefined>(undefined);
  const open = opened ?? own;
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
  const look = `${styles.value} ${isOpen ? styles.open : ''}`;
  const expanded = below && isOpen;
  return (
    <>
      {checked === undefined ? (
        <button type="button" class={styles.row} aria-expanded={expanded} onClick={press}>
          <Texts {...texts} />
          <span class={look}>{value}</span>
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
            <Texts {...texts} />
          </button>
          <button type="button" class={look} aria-expanded={expanded} onClick={press}>
            {value}
          </button>
        </div>
      )}
      {isOpen && <Below close={close}>{below?.()}</Below>}
    </>
  );
}
