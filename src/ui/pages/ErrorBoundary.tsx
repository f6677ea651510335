import { Component, type ComponentChildren, Fragment } from 'preact';
import { clock } from '../../core/clock';
import { reportError } from '../../core/errors';

interface Props {
  /** What fails before it has stood is taken away. */
  giveUp: () => void;
  children: ComponentChildren;
}

/** A view that has stood for so long, in milliseconds, is worth another try. */
const STABLE_AFTER_MS = 1000;

/** Keeps a failure to the view that failed: it is reported, and drawn anew if it had stood before. */
export class ErrorBoundary extends Component<Props, { draft: number; failed: boolean }> {
  override state = { draft: 0, failed: false };
  #isStable = false;
  #forget = this.#watch();

  #watch() {
    this.#isStable = false;
    return clock.after(STABLE_AFTER_MS, () => {
      this.#isStable = true;
    });
  }

  override componentWillUnmount() {
    this.#forget();
  }

  override componentDidCatch(error: unknown) {
    reportError(error);
    this.setState({ draft: this.state.draft + 1, failed: !this.#isStable });
    if (!this.#isStable) this.props.giveUp();
    this.#forget();
    this.#forget = this.#watch();
  }

  render({ children }: Props, { draft, failed }: { draft: number; failed: boolean }) {
    return failed ? null : <Fragment key={draft}>{children}</Fragment>;
  }
}
