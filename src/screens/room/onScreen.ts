import { effect, signal, untracked } from '@preact/signals';
import { atEnd } from '../../core/lifetime';

/** The application is in front. */
const isInFront = signal(!document.hidden);
document.addEventListener('visibilitychange', () => {
  isInFront.value = !document.hidden;
});

const watched = new WeakMap<Element, (isSeen: boolean) => void>();
/** Whatever only touches the edge of the screen is not seen yet. */
const observer = new IntersectionObserver(
  (entries) => {
    for (const { target, intersectionRatio } of entries) watched.get(target)?.(intersectionRatio > 0);
  },
  { threshold: 0.001 },
);

/** Runs `begin` each time the element comes into sight; its signal ends as soon as nothing of it is seen any more. */
export function whileOnScreen(element: Element, begin: (seen: AbortSignal) => void, life: AbortSignal) {
  const isSeen = signal(false);
  watched.set(element, (seen) => {
    isSeen.value = seen;
  });
  observer.observe(element);
  const stop = effect(() => {
    if (!isSeen.value || !isInFront.value) return undefined;
    const sight = new AbortController();
    untracked(() => begin(sight.signal));
    return () => sight.abort();
  });
  atEnd(life, () => {
    observer.unobserve(element);
    stop();
  });
}
