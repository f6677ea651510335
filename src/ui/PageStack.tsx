/*
 * Renders the navigation stack as keyed pages; one whose view is not there yet shows a spinner,
 * and one whose view fails can be closed through its guard.
 */
import { navigation, type Page } from '../core/navigation';
import { Guard } from './Guard';
import styles from './PageStack.module.css';
import { Scope } from './Scope';
import { Spinner } from './Spinner';

function PlacedPage({ page, covered }: { page: Page; covered: boolean }) {
  const View = page.view.value;
  return (
    <Scope
      class={`${styles.page} ${page.overlay ? styles.overlay : ''} ${styles[page.transition]}`}
      hidden={covered}
      data-page={page.name}
    >
      {View ? (
        <Guard giveUp={() => page.close()}>
          <View page={page} />
        </Guard>
      ) : (
        <div class={styles.loading}>
          <Spinner />
        </div>
      )}
    </Scope>
  );
}

/** The pages of the stack, one above the other. Those below an overlay stay visible, all stay alive. */
export function PageStack() {
  const pages = navigation.pages.value;
  // Index of the topmost page that is no overlay; those before it are hidden. For the flags false,
  // false, true it is 1, so only page 0 is hidden.
  const lowest = pages.map((page) => page.overlay).lastIndexOf(false);
  return (
    <>
      {pages.map((page, at) => (
        <PlacedPage key={page.id} page={page} covered={at < lowest} />
      ))}
    </>
  );
}
