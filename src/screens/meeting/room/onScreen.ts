import { computed, type Signal, signal } from '@preact/signals';
import { whileTrue } from '../../../core/abortSignals';

/** A page at rest may stand a little into the next one, which nobody sees. */
const SEEN = 0.02;

/** The application is in front. */
const isInFront = signal(!document.hidden);
document.addEventListener('visibilitychange', () => {
  isInFront.value = !document.hidden;
});

const watched = new WeakMap<Element, Signal<boolean>>();
const observer = new IntersectionObserver(
  (entries) => {
    for (const { target, intersectionRatio } of entries) isSeen(target).value = intersectionRatio >= SEEN;
  },
  { threshold: SEEN },
);

function isSeen(element: Element): Signal<boolean> {
  const known = watched.get(element);
  if (known) return known;
  const seen = signal(false);
  watched.set(element, seen);
  observer.observe(element);
  return seen;
}

/**
 * Runs `begin` each time the element comes into sight; its signal ends as soon as it is out of sight again. All that
 * lies in one element with `data-together` comes and goes with that. Answers how to stop.
 */
export function whileOnScreen(element: Element, begin: (seen: AbortSignal) => void) {
  const seen = isSeen(element.closest('[data-together]') ?? element);
  return whileTrue(
    computed(() => seen.value && isInFront.value),
    begin,
  );
}
