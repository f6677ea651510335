import { signal } from '@preact/signals';
import { Search } from 'lucide';
import { navigation } from '../../core/navigation';
import { SearchInputWidget } from '../../ui/fields/SearchInputWidget';
import { Scope } from '../../ui/focus/Scope';
import { openLayer, topPageSignal } from '../../ui/overlays/Layers';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import styles from './search.module.css';

/** Shows a search field over the page. Returns `undefined` if the user closes it. */
const askForText = (placeholder: string) =>
  openLayer<string>(
    (close) => (
      <Scope class={styles.layer} role="dialog" aria-label="搜索">
        <div class={styles.head}>
          <SearchInputWidget
            text={signal('')}
            placeholder={placeholder}
            onSubmit={(text) => text && close(text)}
          />
        </div>
      </Scope>
    ),
    topPageSignal(),
  );

interface Props {
  placeholder: string;
  /** The page that shows the results. */
  route: '/SearchHistoryHome' | '/SearchHistoryMeetRecordList';
}

/** Opens a search field, then the page with the results. */
export const SearchButton = ({ placeholder, route }: Props) => (
  <MyOnlyIconButton
    icon={Search}
    label="搜索"
    onClick={async () => {
      const text = await askForText(placeholder);
      if (text) void navigation.open(route, text);
    }}
  />
);
