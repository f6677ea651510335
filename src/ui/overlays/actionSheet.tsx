import { Scope } from '../focus/Scope';
import styles from './actionSheet.module.css';
import { openLayer, topPageSignal } from './Layers';

export interface Action {
  title: string;
  run: () => void;
  /** Red by default. */
  color?: string;
  /** Only for a choice: whether this is the current option. */
  checked?: boolean;
}

/**
 * Opens a sheet of actions at the lower edge of the screen, with 取消. The chosen action runs after the sheet has closed.
 */
export async function showActionSheet(
  title: string,
  actions: readonly Action[],
  abortSignal: AbortSignal | undefined = topPageSignal(),
) {
  const chosen = await openLayer<Action>(
    (close) => (
      <Scope
        class={styles.barrier}
        role="dialog"
        aria-modal
        aria-label={title || '操作'}
        onClick={(event) => event.target === event.currentTarget && close()}
      >
        <div class={styles.sheet}>
          <div class={styles.card}>
            {title && <p class={styles.title}>{title}</p>}
            <div class={styles.actions}>
              {actions.map((action) => (
                <button
                  key={action}
                  type="button"
                  aria-pressed={action.checked}
                  data-autofocus={action.checked || undefined}
                  style={{ color: action.color }}
                  onClick={() => close(action)}
                >
                  {action.title}
                </button>
              ))}
            </div>
          </div>
          <button type="button" class={`${styles.card} ${styles.cancel}`} onClick={() => close()}>
            取消
          </button>
        </div>
      </Scope>
    ),
    abortSignal,
  );
  chosen?.run();
}
