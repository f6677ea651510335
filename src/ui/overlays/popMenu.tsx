import { Check } from 'lucide';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { Scope } from '../focus/Scope';
import { Icon, type IconNode } from '../small/Icon';
import { openLayer, topPageSignal } from './Layers';
import styles from './popMenu.module.css';

export interface PopMenuRow {
  title: string;
  run: () => void;
  leftIcon?: IconNode;
  rightIcon?: IconNode;
  rightIconColor?: string;
  color?: string;
  /** Only for a choice: whether this is the current option. */
  checked?: boolean;
}

/** The minimum distance from the sides of the window, in pixels. */
const MARGIN = 8;

interface Options {
  header?: string;
  /** The menu closes when this signal aborts. By default, it closes with the top page. */
  owner?: AbortSignal;
}

interface Props {
  anchor: Element;
  rows: readonly PopMenuRow[];
  header?: string;
  close: (row?: PopMenuRow) => void;
}

const roleOf = ({ checked }: PopMenuRow) =>
  checked === undefined
    ? ({ role: 'menuitem' } as const)
    : ({ role: 'menuitemradio', 'aria-checked': checked } as const);

function PopMenu({ anchor, rows, header, close }: Props) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const menu = box.current as HTMLDivElement;
    const placeAtAnchor = () => {
      const { bottom, top, right } = anchor.getBoundingClientRect();
      const maxLeft = innerWidth - menu.offsetWidth - MARGIN;
      const fitsBelow = bottom + menu.offsetHeight <= innerHeight;
      menu.style.top = `${Math.max(0, fitsBelow ? bottom : top - menu.offsetHeight)}px`;
      menu.style.left = `${Math.max(MARGIN, Math.min(right - menu.offsetWidth, maxLeft))}px`;
    };
    placeAtAnchor();
    window.addEventListener('resize', placeAtAnchor);
    return () => window.removeEventListener('resize', placeAtAnchor);
  }, [anchor]);
  const hasIcons = rows.some(({ leftIcon, checked }) => leftIcon || checked !== undefined);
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
            {hasIcons && (
              <span class={styles.left}>
                {row.checked && <Icon icon={Check} size={16} class={styles.tick} />}
                {row.leftIcon && <Icon icon={row.leftIcon} size={16} />}
              </span>
            )}
            <span class={styles.title}>{row.title}</span>
            {row.rightIcon && (
              <span style={{ display: 'flex', color: row.rightIconColor }}>
                <Icon icon={row.rightIcon} size={22} />
              </span>
            )}
          </button>
        ))}
      </div>
    </Scope>
  );
}

/** Opens a menu below a control. The chosen row runs after the menu has closed. A tap outside only closes it. */
export async function showPopMenu(anchor: Element, rows: readonly PopMenuRow[], options: Options = {}) {
  const chosen = await openLayer<PopMenuRow>(
    (close) => <PopMenu anchor={anchor} rows={rows} header={options.header} close={close} />,
    options.owner ?? topPageSignal(),
  );
  chosen?.run();
}
