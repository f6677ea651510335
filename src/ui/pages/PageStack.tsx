import { useLayoutEffect, useState } from 'preact/hooks';
import { navigation, type Page } from '../../core/navigation';
import { underHostScreen } from '../../host/hostScreen';
import { Scope } from '../focus/Scope';
import { Spinner } from '../small/Spinner';
import { ErrorBoundary } from './ErrorBoundary';
import styles from './PageStack.module.css';

function PlacedPage({ page, covered, hidden }: { page: Page; covered: boolean; hidden: boolean }) {
  const View = page.view.value;
  const isLoaded = View !== undefined;
  /** It has come in, and does not do so again when it is returned to. */
  const [stands, setStands] = useState(false);
  useLayoutEffect(() => {
    if (isLoaded) page.isDrawn();
  }, [page, isLoaded]);
  // What is below is seen until the page has come.
  const ground = page.overlay || !isLoaded ? styles.overlay : '';
  const transition = isLoaded && !stands ? styles[page.transition] : '';
  return (
    <Scope
      class={`${styles.page} ${ground} ${transition} ${page.isFilmed ? styles.filmed : ''}`}
      hidden={hidden}
      aria-hidden={covered}
      aria-busy={!isLoaded}
      data-page={page.name}
      onAnimationEnd={({ target, currentTarget }) => target === currentTarget && setStands(true)}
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
 * The pages of the stack, one above the other. Those below an overlay stay visible, and so does what is below a page
 * that still loads, though its time is over. All stay alive. Where the host shows its own screen, the ground is clear.
 */
export function PageStack() {
  const pages = navigation.pages.value;
  const lowest = pages.map((page) => page.overlay).lastIndexOf(false);
  const lowestLoaded = pages.map((page) => !page.overlay && page.view.value !== undefined).lastIndexOf(true);
  const isClear = underHostScreen.value > 0 && lowestLoaded < underHostScreen.value;
  useLayoutEffect(() => void document.body.toggleAttribute('data-clear', isClear), [isClear]);
  return (
    <>
      {pages.map((page, at) => (
        <PlacedPage
          key={page.id}
          page={page}
          covered={at < lowest}
          hidden={at < lowestLoaded || at < underHostScreen.value}
        />
      ))}
    </>
  );
}
