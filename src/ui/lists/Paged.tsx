import { CloudOff } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import type { PagedList } from '../../core/PagedList';
import { isTv } from '../../core/screen';
import { Waiting } from '../overlays/Waiting';
import { MyOnlyTextButton } from '../small/buttons';
import { Spinner } from '../small/Spinner';
import { EmptyView } from './EmptyView';
import styles from './Paged.module.css';

interface Props {
  list: Pick<PagedList<unknown>, 'rows' | 'page' | 'hasMore' | 'loading' | 'failure' | 'nextPage'>;
  /** Shown instead of an empty list. */
  empty: ComponentChildren;
  /** Whether there is nothing to show. Needed if a page shows more than the rows of the list, or hides some. */
  isEmpty?: boolean;
  /** Shown while the first page is loading. */
  waiting?: string;
  /** The text below the rows while there are more pages. Without it, and always on a TV, a spinner shows the request. */
  more?: string;
  /** Shown below the last row. */
  end?: ComponentChildren;
  children: ComponentChildren;
}

/**
 * Requests the next page when less than a screen of rows is left below. Requests another one only after `rows` has
 * changed.
 */
function LoadMore({ rows, onEnd }: { rows: unknown; onEnd: () => void }) {
  const ahead = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && void onEnd(),
    );
    observer.observe(ahead.current as HTMLElement);
    return () => observer.disconnect();
  }, [rows, onEnd]);
  return <div ref={ahead} class={styles.ahead} />;
}

/** The rows of a paged list. While there are none, it shows that the list is loading, has failed or is empty. */
export function Paged({
  list,
  empty,
  isEmpty = !list.rows.value.length,
  waiting,
  more,
  end = '已没有更多数据',
  children,
}: Props) {
  const hasLoaded = list.page.value > 0;
  const failure = list.hasMore.value ? list.failure.value : undefined;
  if (isEmpty && hasLoaded) return <>{empty}</>;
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
  const spinner = list.loading.value > list.page.value && <Spinner />;
  const footer = isTv.value ? spinner : (more ?? spinner);
  return (
    <>
      {children}
      <div class={styles.end}>
        {list.hasMore.value && !failure && footer}
        {failure && <MyOnlyTextButton onClick={list.nextPage}>加载失败，重新加载</MyOnlyTextButton>}
        {!list.hasMore.value && end}
        {hasLoaded && list.hasMore.value && <LoadMore rows={list.rows.value} onEnd={list.nextPage} />}
      </div>
    </>
  );
}
