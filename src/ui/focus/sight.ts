import { clock } from '../../core/clock';

/** So long it takes to take in what has only just come, in milliseconds. */
export const MIN_VIEW_MS = 400;
/** Whoever presses OK again and again is kept waiting no longer than that, except where it does harm. */
const MAX_IGNORE_MS = 1000;

/**
 * Timers end each wait, no look at the clock: a key that a busy machine hands over late was pressed before they are due,
 * and comes before them.
 */
let after = clock.after;

/** Where the focus is. */
let page: unknown;
let control: unknown;
/** What has only just come there. What a page still gets while it is news belongs to it. */
let news: { isPage: boolean; isLong: boolean } | undefined;
let stopCounting = () => {};
/** Whether a key other than OK is being followed. */
let isLed = false;

function count() {
  stopCounting();
  stopCounting = after(MIN_VIEW_MS, markSeen);
}

function begin(isPage: boolean) {
  const begun = { isPage: isPage || news?.isPage === true, isLong: false };
  news = begun;
  stopCounting();
  // Nobody sees it before it is painted.
  stopCounting = after(0, count);
  after(MAX_IGNORE_MS, () => {
    begun.isLong = true;
  });
}

/** The focus is on a control of a page, a menu, a question. Where a key leads within one is no news. */
export function noteFocus(nextPage: unknown, nextControl: unknown) {
  if (nextPage !== page || (nextControl !== control && !isLed)) begin(nextPage !== page);
  page = nextPage;
  control = nextControl;
}

/** The control under the focus does something else now, as a switch that was turned. */
export const noteChangedAction = () => begin(false);

/** There was the time to look, or somebody writes there, which nobody does blindly. */
export function markSeen() {
  news = undefined;
  stopCounting();
}

/** Handles any key except OK. On a page that has only just appeared, it may have been meant for the previous one. */
export function handleOtherKey(lead: () => void) {
  if (!news?.isPage) markSeen();
  isLed = true;
  lead();
  isLed = false;
}

/** Starts the delay again, because somebody who is typing doesn't look at what has the focus. */
export const noteStrayLetter = () => begin(false);

export const isUnseen = () => news !== undefined;

/** Whether an OK does nothing now. `isPending`: there is nothing to press yet, or only the way out. */
export function shouldIgnoreOk({ isPending = false, doesHarm = false }): boolean {
  if (isPending) return true;
  if (!news || (news.isLong && !doesHarm)) return false;
  count();
  return true;
}

/** From now on no time is enough: how fast a test goes on tells nothing of what it has seen. */
export function disableTimers() {
  after = () => () => {};
}
