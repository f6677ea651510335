import { Component, type ComponentChildren } from 'preact';
import { reportError } from '../core/errors';
import { navigation, type Page } from '../core/navigation';
import styles from './PageStack.module.css';
import { Scope } from './Scope';

/** A page that fails to draw is reported and stays empty; the others go on. */
class Guard extends Component<{ children: ComponentChildren }, { failed: boolean }> {
  override componentDidCatch(error: unknown) {
    reportError(error);
    this.setState({ failed: true });
  }

  render({ children }: { children: ComponentChildren }, { failed }: { failed: boolean }) {
    return failed ? null : children;
  }
}

function PlacedPage({ page, covered }: { page: Page; covered: boolean }) {
  const View = page.view.value;
  return (
    <Scope
      class={`${styles.page} ${page.overlay ? styles.overlay : ''} ${styles[page.transition]}`}
      hidden={covered}
      data-page={page.name}
    >
      <Guard>{View && <View page={page} />}</Guard>
    </Scope>
  );
}

/** The pages of the stack, one above the other. Those below an overlay stay visible, all stay alive. */
export function PageStack() {
  const pages = navigation.pages.value;
  const lowest = pages.map((page) => page.overlay).lastIndexOf(false);
  return (
    <>
      {pages.map((page, at) => (
        <PlacedPage key={page.id} page={page} covered={at < lowest} />
      ))}
    </>
  );
}
