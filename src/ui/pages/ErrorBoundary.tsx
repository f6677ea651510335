import { Component, type ComponentChildren, Fragment } from 'preact';
import { clock } from '../../core/clock';
import { reportError } from '../../core/errors';

interface Props {
  /** Called if the view fails so early that it isn't rendered again. */
  giveUp: () => void;
  children: ComponentChildren;
}

/** A view that fails later than this is rendered again. */
const STABLE_AFTER_MS = 1000;

/** Catches and reports the errors of a view, so that the rest of the application keeps running. */
export class ErrorBoundary extends Component<Props, { attempt: number; hasFailed: boolean }> {
  override state = { attempt: 0, hasFailed: false };
  #isStable = false;
  #stopTimer = this.#startTimer();

  #startTimer() {
    this.#isStable = false;
    return clock.after(STABLE_AFTER_MS, () => {
      this.#isStable = true;
    });
  }

  override componentWillUnmount() {
    this.#stopTimer();
  }

  override componentDidCatch(error: unknown) {
    reportError(error);
    this.setState({ attempt: this.state.attempt + 1, hasFailed: !this.#isStable });
    if (!this.#isStable) this.props.giveUp();
    this.#stopTimer();
    this.#stopTimer = this.#startTimer();
  }

  render({ children }: Props, { attempt, hasFailed }: { attempt: number; hasFailed: boolean }) {
    return hasFailed ? null : <Fragment key={attempt}>{children}</Fragment>;
  }
}
