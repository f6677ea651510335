import { ChevronDown } from 'lucide';
import { MyOnlyTextButton } from '../small/buttons';
import { Icon } from '../small/Icon';
import styles from './SectionHead.module.css';
import type { Section } from './sections';

interface Props extends Pick<Section<unknown>, 'title' | 'count' | 'note' | 'action'> {
  /** In `dh`. */
  height: number;
  /** The head stays at the top while its rows scroll behind it. Then arrow keys skip it. */
  isStuck: boolean;
  isFolded: boolean;
  onFold?: () => void;
}

export function SectionHead({ title, count, note, action, height, isStuck, isFolded, onFold }: Props) {
  const tabIndex = isStuck ? -1 : 0;
  const texts = (
    <>
      <span class={styles.title}>{title}</span>
      {count}
      {note && <span class={styles.note}>{note}</span>}
    </>
  );
  const textsClass = `${styles.texts} ${count ? styles.counted : styles.plain}`;
  return (
    <header class={styles.head} style={{ height: `calc(${height} * var(--dh))` }} data-uncropped>
      {onFold ? (
        <h2 class={textsClass}>
          <button
            type="button"
            class={styles.fold}
            aria-expanded={!isFolded}
            tabIndex={tabIndex}
            onClick={onFold}
          >
            {texts}
            <Icon icon={ChevronDown} size={16} />
          </button>
        </h2>
      ) : (
        <h2 class={textsClass}>{texts}</h2>
      )}
      {action && (
        <MyOnlyTextButton class={styles.action} data-harm tabIndex={tabIndex} onClick={action.run}>
          {action.title}
        </MyOnlyTextButton>
      )}
    </header>
  );
}
