import { computed, type Signal, signal } from '@preact/signals';
import { whileTrue } from '../../../core/abortSignals';

/**
 * An element counts as visible if at least this part of it is. Not 0, because pages of a pager may overlap by a pixel.
 */
const VISIBLE_RATIO = 0.02;

const isForeground = signal(!document.hidden);
document.addEventListener('visibilitychange', () => {
  isForeground.value = !document.hidden;
});

const observed = new WeakMap<Element, Signal<boolean>>();
const observer = new IntersectionObserver(
  (entries) => {
    for (const { target, intersectionRatio } of entries)
      isVisible(target).value = intersectionRatio >= VISIBLE_RATIO;
  },
  { threshold: VISIBLE_RATIO },
);

function isVisible(element: Element): Signal<boolean> {
  const existing = observed.get(element);
  if (existing) return existing;
  const visible = signal(false);
  observed.set(element, visible);
  observer.observe(element);
  return visible;
}

/**
 * Runs `begin` each time the element becomes visible, with a signal that is aborted when it is hidden again. Elements
 * in a common parent with `data-together` become visible all at once. Returns a function that stops observing.
 */
export function whileOnScreen(element: Element, begin: (visible: AbortSignal) => void) {
  const visible = isVisible(element.closest('[data-together]') ?? element);
  return whileTrue(
    computed(() => visible.value && isForeground.value),
    begin,
  );
}
