import { CloudOff } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import type { PagedList } from '../../core/PagedList';
import { Waiting } from '../overlays/Waiting';
import { MyOnlyTextButton } from '../small/buttons';
import { Spinner } from '../small/Spinner';
import { EmptyView } from './EmptyView';
import styles from './Paged.module.css';

interface Props {
  list: Pick<PagedList<unknown>, 'rows' | 'page' | 'hasMore' | 'loading' | 'failure' | 'nextPage'>;
  /** In place of the rows when there are none. */
  empty: ComponentChildren;
  /** Whether there is nothing to show; what a page shows may not be the list's rows alone. */
  isEmpty?: boolean;
  /** Said while the first page is on its way. */
  waiting?: string;
  /** Below the last row. */
  end?: ComponentChildren;
  children: ComponentChildren;
}

/** Asks for the next page while there is still a screen of rows to see; again only after `rows` have changed. */
function LoadMore({ rows, onEnd }: { rows: unknown; onEnd: () => void }) {
  const ahead = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const sight = new IntersectionObserver(
      (seen) => seen.some((entry) => entry.isIntersecting) && void onEnd(),
    );
    sight.observe(ahead.current as HTMLElement);
    return () => sight.disconnect();
  }, [rows, onEnd]);
  return <div ref={ahead} class={styles.ahead} />;
}

/** The rows of a list that comes in pages, or why there are none. */
export function Paged({
  list,
  empty,
  isEmpty = !list.rows.value.length,
  waiting,
  end = '已没有更多数据',
  children,
}: Props) {
  const isKnown = list.page.value > 0;
  const failure = list.hasMore.value ? list.failure.value : undefined;
  if (isEmpty && isKnown) return <>{empty}</>;
  if (isEmpty && failure)
    return (
      <EmptyView
        icon={CloudOff}
        text={failure.msg || '加载失败'}
        btnTitle="重新加载"
        onPressed={list.nextPage}
      />
    );
  if (isEmpty) return <Waiting title={waiting} />;
  return (
    <>
      {children}
      <div class={styles.end}>
        {list.loading.value > list.page.value && <Spinner />}
        {failure && <MyOnlyTextButton onClick={list.nextPage}>加载失败，重新加载</MyOnlyTextButton>}
        {!list.hasMore.value && end}
        {isKnown && list.hasMore.value && <LoadMore rows={list.rows.value} onEnd={list.nextPage} />}
      </div>
    </>
  );
}
