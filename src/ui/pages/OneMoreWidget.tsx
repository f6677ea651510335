import { Icon, type IconNode } from '../small/Icon';
import styles from './OneMoreWidget.module.css';

export interface Tile<Action> {
  title: string;
  icon: IconNode;
  action: Action;
  /** For an action that is active, or that ends something. */
  isRed?: boolean;
}

interface Props<Action> {
  tiles: readonly Tile<Action>[];
  onPressed: (action: Action) => void;
}

/** A group of action buttons in a sheet. */
export const OneMoreWidget = <Action extends string>({ tiles, onPressed }: Props<Action>) => (
  <div>
    {tiles.map(({ title, icon, action, isRed }) => (
      <button
        key={title}
        type="button"
        class={`${styles.tile} ${isRed ? styles.red : ''}`}
        onClick={() => onPressed(action)}
      >
        {title}
        <Icon icon={icon} />
      </button>
    ))}
  </div>
);
