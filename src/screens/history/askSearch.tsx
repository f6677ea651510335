import { signal } from '@preact/signals';
import { openLayer, pageOnTop } from '../../ui/above/Layers';
import { SearchInputWidget } from '../../ui/fields/SearchInputWidget';
import { Scope } from '../../ui/focus/Scope';
import styles from './search.module.css';

/** Asks above the page what to search for; nothing when people leave it. */
export const askSearch = (placeholder: string) =>
  openLayer<string>(
    (close) => (
      <Scope class={styles.layer} role="dialog" aria-label="搜索">
        <div class={styles.head}>
          <SearchInputWidget
            text={signal('')}
            placeholder={placeholder}
            onSubmit={(text) => text && close(text)}
            onCancel={() => close()}
          />
        </div>
      </Scope>
    ),
    pageOnTop(),
  );
