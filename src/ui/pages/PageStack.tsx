import { useLayoutEffect, useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { hiddenPageCount } from '../../host/hostScreen';
import { Scope } from '../focus/Scope';
import { Spinner } from '../small/Spinner';
import { ErrorBoundary } from './ErrorBoundary';
import styles from './PageStack.module.css';

interface Props {
  page: Page;
  /** A later page covers this one, or will cover it once it has loaded. */
  isCovered: boolean;
  isHidden: boolean;
}

function StackPage({ page, isCovered, isHidden }: Props) {
  const View = page.view.value;
  const isLoaded = View !== undefined;
  /** The opening animation is over. It doesn't run again when the user returns to the page. */
  const [hasOpened, setOpened] = useState(false);
  useLayoutEffect(() => {
    if (isLoaded) page.markRendered();
  }, [page, isLoaded]);
  // The previous page stays visible while this one is loading.
  const background = page.options.overlay || !isLoaded ? styles.overlay : '';
  const transition = isLoaded && !hasOpened ? styles[page.options.transition ?? 'right'] : '';
  return (
    <Scope
      class={`${styles.page} ${background} ${transition} ${page.options.isCaptured ? styles.captured : ''}`}
      hidden={isHidden}
      aria-hidden={isCovered}
      aria-busy={!isLoaded}
      data-page={page.name}
      onAnimationEnd={({ target, currentTarget }) => target === currentTarget && setOpened(true)}
    >
      {View ? (
        <ErrorBoundary giveUp={() => page.close()}>
          <View page={page} />
        </ErrorBoundary>
      ) : (
        <div class={styles.loading}>
          <div>
            <Spinner />
          </div>
        </div>
      )}
    </Scope>
  );
}

/**
 * Renders all open pages, the newest in front. A page stays visible behind an overlay, and behind a page that is still
 * loading. All pages stay mounted. The background is transparent while the host app shows its own screen behind ours.
 */
export function PageStack() {
  const pages = navigation.pages.value;
  const lastOpaque = pages.map((page) => !page.options.overlay).lastIndexOf(true);
  const lastOpaqueLoaded = pages
    .map((page) => !page.options.overlay && page.view.value !== undefined)
    .lastIndexOf(true);
  const isTransparent = hiddenPageCount.value > 0 && lastOpaqueLoaded < hiddenPageCount.value;
  useLayoutEffect(() => void document.body.toggleAttribute('data-clear', isTransparent), [isTransparent]);
  return (
    <>
      {pages.map((page, at) => (
        <StackPage
          key={page.id}
          page={page}
          isCovered={at < lastOpaque}
          isHidden={at < lastOpaqueLoaded || at < hiddenPageCount.value}
        />
      ))}
    </>
  );
}
