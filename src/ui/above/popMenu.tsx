/*
 * Opens a menu as a layer over the current page and resolves with the chosen row. `PopMenu` only
 * reports the choice through `close`; `showPopMenu` runs the action afterwards.
 */
import { Check } from 'lucide';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { Scope } from '../focus/Scope';
import { Icon, type IconNode } from '../small/Icon';
import { openLayer, pageOnTop } from './Layers';
import styles from './popMenu.module.css';

export interface PopMenuRow {
  title: string;
  run: () => void;
  rightIcon?: IconNode;
  color?: string;
  /** One of several that is chosen now; the others say `false`. */
  checked?: boolean;
}

/** Kept free at the sides of the screen, in pixels. */
const EDGE = 8;

interface Props {
  anchor: Element;
  rows: readonly PopMenuRow[];
  header?: string;
  close: (row?: PopMenuRow) => void;
}

/**
 * A row with `checked` set to `false` is still a radio item; only a missing value makes it a plain
 * one.
 */
const roleOf = ({ checked }: PopMenuRow) =>
  checked === undefined
    ? ({ role: 'menuitem' } as const)
    : ({ role: 'menuitemradio', 'aria-checked': checked } as const);

function PopMenu({ anchor, rows, header, close }: Props) {
  const box = useRef<HTMLDivElement>(null);
  // The size of the menu is known only once it is in the document; a layout effect places it
  // before the browser paints.
  useLayoutEffect(() => {
    const menu = box.current as HTMLDivElement;
    const { bottom, top, right } = anchor.getBoundingClientRect();
    const furthest = innerWidth - menu.offsetWidth - EDGE;
    const fitsBelow = bottom + menu.offsetHeight <= innerHeight;
    // Opens above the anchor if there is no room below, but never beyond the top of the screen.
    menu.style.top = `${Math.max(0, fitsBelow ? bottom : top - menu.offsetHeight)}px`;
    // Aligns the right edges. With a right edge at 100 and a menu 150 wide, -50 becomes 8.
    menu.style.left = `${Math.max(EDGE, Math.min(right - menu.offsetWidth, furthest))}px`;
  }, [anchor]);
  return (
    <Scope
      class={styles.outside}
      role="menu"
      aria-label={header ?? '菜单'}
      onClick={(event) => event.target === event.currentTarget && close()}
    >
      <div ref={box} class={styles.menu}>
        {header && <p class={styles.header}>{header}</p>}
        {rows.map((row) => (
          <button
            key={row}
            type="button"
            {...roleOf(row)}
            class={styles.row}
            data-autofocus={row.checked || undefined}
            style={{ color: row.color }}
            onClick={() => close(row)}
          >
            <span class={styles.title}>{row.title}</span>
            {row.checked && <Icon icon={Check} class={styles.tick} />}
            {row.rightIcon && <Icon icon={row.rightIcon} size={22} />}
          </button>
        ))}
      </div>
    </Scope>
  );
}

/** Opens a small menu at a control. It closes first, then the chosen row runs; a tap outside only closes it. */
export async function showPopMenu(
  anchor: Element,
  rows: readonly PopMenuRow[],
  { header }: { header?: string } = {},
) {
  const chosen = await openLayer<PopMenuRow>(
    (close) => <PopMenu anchor={anchor} rows={rows} header={header} close={close} />,
    pageOnTop(),
  );
  // Closing without a choice gives `undefined`, so nothing runs.
  chosen?.run();
}
