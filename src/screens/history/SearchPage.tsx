import { SearchX } from 'lucide';
import type { ComponentChildren, ComponentProps } from 'preact';
import { SearchInputWidget } from '../../ui/fields/SearchInputWidget';
import { EmptyView } from '../../ui/lists/EmptyView';
import { Paged } from '../../ui/lists/Paged';
import { BaseScaffold } from '../../ui/pages/BaseScaffold';
import type { SearchViewModel } from './SearchViewModel';
import styles from './search.module.css';

interface Props {
  search: SearchViewModel<ComponentProps<typeof Paged>['list'] & { restart(): unknown }>;
  placeholder: string;
  tabs: readonly string[];
  /** The results of the selected tab. */
  children: ComponentChildren;
}

/** A search field, a tab for each search term, and the results. */
export function SearchPage({ search, placeholder, tabs, children }: Props) {
  const selected = search.selectedIndex.value;
  return (
    <BaseScaffold>
      <div class={styles.page}>
        <header class={styles.head}>
          <SearchInputWidget
            text={search.text}
            placeholder={placeholder}
            autofocus={false}
            onSubmit={search.find}
          />
          <div class={styles.tabs} role="tablist">
            {tabs.map((title, index) => (
              <button
                key={title}
                type="button"
                role="tab"
                aria-selected={index === selected}
                onClick={() => search.select(index)}
              >
                {title}
              </button>
            ))}
          </div>
        </header>
        <main key={selected} class={styles.found}>
          <Paged
            list={search.list}
            waiting="搜索中..."
            empty={<EmptyView icon={SearchX} text="暂无符合要求的搜索结果" />}
            more="正在加载中..."
            end=""
          >
            {children}
          </Paged>
        </main>
      </div>
    </BaseScaffold>
  );
}
