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
  /** Among whom. */
  sections: ReadonlySignal<readonly Section<T>[]>;
  nameOf: (member: T) => string | undefined;
  /** `mark` is what people search for: `<MarkedText text={name} mark={mark} each />` */
  row: (member: T, mark: string) => ComponentChildren;
  placeholder?: string;
  /** Where nobody is found. */
  emptyText?: string;
  /** Of the owner, if what was typed shall still be there the next time. */
  text?: Signal<string>;
  /** The search closes with it. */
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
    const [all, wanted] = [sections.value, text.value];
    // Names are not followed: that would be a thousand members with all they do.
    return wanted ? untracked(() => matching(all, nameOf, wanted)) : [];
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

/** Finds members by their names while these are typed. Whoever presses one may close the page that this answers. */
export function searchMembers<T>({ text = signal(''), owner, ...search }: Search<T>): Pick<Page, 'close'> {
  const page = navigation.show(
    '/searchMembers',
    ({ page }) => <SearchPanel page={page} search={{ ...search, text }} />,
    { transition: 'panel', overlay: true },
  );
  if (owner) onAbort(owner, () => page.close());
  return page;
}
