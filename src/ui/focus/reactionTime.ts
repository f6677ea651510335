import { clock } from '../../core/clock';

/**
 * Enter does nothing until a page or control has been visible for this time, because the user can't have seen it yet.
 */
export const REACTION_MS = 400;
/**
 * Each ignored Enter prolongs the delay, up to this time in total. On a control with `data-harm`, there is no limit.
 */
const MAX_IGNORE_MS = 1000;

/**
 * Starts a timer. A timer ends the delay, and not a comparison with the current time, because a busy browser may handle
 * Enter long after the user has pressed it. The timer is late as well then, so this Enter is still ignored.
 */
let after = clock.after;

/** The scope that has the focus, and the focused control in it. */
let focusedScope: unknown;
let focusedControl: unknown;
/** Set while the focused control is too new for an Enter. `isScope`: its scope is new as well. */
let delay: { isScope: boolean; isTooLong: boolean } | undefined;
let stopTimer = () => {};
let isHandlingOtherKey = false;

function startTimer() {
  stopTimer();
  stopTimer = after(REACTION_MS, markSeen);
}

function startDelay(isScope: boolean) {
  const started = { isScope: isScope || delay?.isScope === true, isTooLong: false };
  delay = started;
  stopTimer();
  // The time starts once the browser has painted the change.
  stopTimer = after(0, startTimer);
  after(MAX_IGNORE_MS, () => {
    started.isTooLong = true;
  });
}

/** Starts the delay if the focus has moved to another scope, or has moved within a scope without a key press. */
export function noteFocus(scope: unknown, control: unknown) {
  const isNewScope = scope !== focusedScope;
  if (isNewScope || (control !== focusedControl && !isHandlingOtherKey)) startDelay(isNewScope);
  focusedScope = scope;
  focusedControl = control;
}

/** Starts the delay because the next Enter on the focused control does something else, as after a switch was turned. */
export const noteChangedAction = () => startDelay(false);

/** Ends the delay, because the time is over or because the user is typing in a text field of this page. */
export function markSeen() {
  delay = undefined;
  stopTimer();
}

/**
 * Handles any key except Enter. It ends the delay for a new control, but not for a new scope, since the user may have
 * pressed the key for the page behind it.
 */
export function handleOtherKey(handle: () => void) {
  if (!delay?.isScope) markSeen();
  isHandlingOtherKey = true;
  handle();
  isHandlingOtherKey = false;
}

/** Starts the delay again, because users who are typing don't look at what has the focus. */
export const noteStrayLetter = () => startDelay(false);

/** Whether the user can't have seen yet what has the focus. */
export const isUnseen = () => delay !== undefined;

interface EnterTarget {
  /** The page is still loading, or a request is running. */
  isPending?: boolean;
  /** The control has `data-harm`. */
  doesHarm?: boolean;
}

/** Returns whether to ignore an Enter. Each ignored one restarts the delay. */
export function shouldIgnoreEnter({ isPending = false, doesHarm = false }: EnterTarget): boolean {
  if (isPending) return true;
  if (!delay || (delay.isTooLong && !doesHarm)) return false;
  startTimer();
  return true;
}

/** For tests, which may be slow or fast: from now on, a delay ends only when the test calls `markSeen`. */
export function disableTimers() {
  after = () => () => {};
}
