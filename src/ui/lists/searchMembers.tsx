import { type ReadonlySignal, type Signal, signal, untracked, useComputed } from '@preact/signals';
import { SearchX } from 'lucide';
import type { ComponentChildren } from 'preact';
import { onAbort } from '../../core/abortSignals';
import { navigation, type Page } from '../../core/navigation';
import { SearchInputWidget } from '../fields/SearchInputWidget';
import { Panel } from '../pages/Panel';
import { EmptyView } from './EmptyView';
import { type ListProps, SectionList } from './SectionList';
import styles from './searchMembers.module.css';
import type { Section } from './sections';

interface Search<T> extends Omit<ListProps<T>, 'sections' | 'row'> {
  title: string;
  /** The members to search. */
  sections: ReadonlySignal<readonly Section<T>[]>;
  nameOf: (member: T) => string | undefined;
  /** Renders a member. `mark` is the text that the user has typed, for `<MarkedText mark={mark} each />`. */
  row: (member: T, mark: string) => ComponentChildren;
  placeholder?: string;
  /** Shown if no member matches. */
  emptyText?: string;
  /** Pass a signal to keep the typed text for the next search. */
  text?: Signal<string>;
  /** The search closes when this signal aborts. */
  owner?: AbortSignal;
}

const matching = <T,>(sections: readonly Section<T>[], nameOf: Search<T>['nameOf'], text: string) =>
  sections
    .map(({ key, title, items }) => ({
      key,
      title,
      items: items.filter((member) => nameOf(member)?.includes(text)),
    }))
    .filter(({ items }) => items.length);

function SearchPanel<T>({
  page,
  search,
}: {
  page: Pick<Page, 'close'>;
  search: Search<T> & { text: Signal<string> };
}) {
  const { title, sections, nameOf, row, text, placeholder, emptyText, ...list } = search;
  const found = useComputed(() => {
    const [all, typed] = [sections.value, text.value];
    // `untracked`: otherwise each change of any of a thousand members would repeat the search.
    return typed ? untracked(() => matching(all, nameOf, typed)) : [];
  });
  return (
    <Panel page={page} title={title} class={styles.panel}>
      <SearchInputWidget
        text={text}
        placeholder={placeholder ?? '输入参会人名称'}
        onCancel={() => page.close()}
      />
      <div class={styles.found}>
        {found.value.length > 0 && (
          <SectionList {...list} sections={found.value} row={(member) => row(member, text.value)} />
        )}
        {text.value && !found.value.length && <EmptyView icon={SearchX} text={emptyText ?? '未搜索到内容'} />}
      </div>
    </Panel>
  );
}

/** Opens a panel that searches members by name. Returns its page, so that the caller can close it. */
export function searchMembers<T>({ text = signal(''), owner, ...search }: Search<T>): Pick<Page, 'close'> {
  const page = navigation.show(
    '/searchMembers',
    ({ page }) => <SearchPanel page={page} search={{ ...search, text }} />,
    { transition: 'panel', overlay: true },
  );
  if (owner) onAbort(owner, () => page.close());
  return page;
}
