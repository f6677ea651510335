import { type Signal, useSignal } from '@preact/signals';
import EmblaCarousel from 'embla-carousel';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { followTouch } from './followTouch';
import styles from './Pager.module.css';

/** Passes the events of a touch on to `viewport` after Preact has removed the touched element. */
function forwardTouch(touchStart: Event, viewport: HTMLElement) {
  const forward = (event: Event) => {
    if (!viewport.contains(touchStart.target as Element))
      viewport.dispatchEvent(new TouchEvent(event.type, event));
  };
  followTouch(touchStart, forward, forward);
}

interface Props {
  label: string;
  count: number;
  /** The index of the visible page. The pager updates it, and the parent component may set it. */
  index: Signal<number>;
  /** Renders a page. Called only for the visible page and its neighbours. */
  page: (index: number) => ComponentChildren;
  onPress?: () => void;
  /** -1 if the parent component handles the keys and sets `index`. */
  tabIndex?: number;
}

/**
 * Pages side by side. The user turns them by touch, by mouse or, while the pager has the focus, by the left and right
 * keys.
 */
export function Pager({
  label,
  count,
  index,
  page,
  onPress,
  tabIndex = count > 1 || onPress ? 0 : -1,
}: Props) {
  const viewport = useRef<HTMLElement>(null);
  const current = index.value;
  /** The number of neighbours rendered on each side. The visible page is rendered first. */
  const neighbours = useSignal(0);

  useEffect(() => {
    const cancel = clock.after(0, () => {
      neighbours.value = 1;
    });
    const embla = EmblaCarousel(viewport.current as HTMLElement, {
      startIndex: index.peek(),
      watchResize: false,
      watchDrag: (_, event) => {
        if ((event.target as Element).closest('[data-movable]')) return false;
        if (event.type === 'touchstart') forwardTouch(event, viewport.current as HTMLElement);
        return true;
      },
      watchSlides: () => {
        needsReInit = true;
        reInitAtRest();
        return false;
      },
    });
    /** Embla has to measure the pages again. It can't do so during a touch, since the touch would end. */
    let needsReInit = false;
    const reInit = () => {
      if (!needsReInit || embla.internalEngine().dragHandler.pointerDown()) return;
      needsReInit = false;
      embla.reInit();
    };
    const reInitAtRest = () => {
      if (embla.internalEngine().scrollBody.settled()) reInit();
    };
    embla.on('pointerUp', reInitAtRest).on('settle', reInitAtRest);
    /**
     * The width of the pager and of each page. Embla would observe every page, which is slow with a hundred of them.
     */
    let width: number | undefined;
    const resizeObserver = new ResizeObserver(([entry]) => {
      const newWidth = entry?.contentRect.width;
      // Behind another page, the pager is hidden and has no width.
      if (!newWidth) return;
      // Doesn't wait until the pager is at rest, otherwise the videos of the page would be out of view for a moment.
      needsReInit ||= width !== undefined && width !== newWidth;
      width = newWidth;
      reInit();
    });
    resizeObserver.observe(embla.rootNode());
    const updateIndex = () => {
      index.value = embla.selectedScrollSnap();
    };
    embla.on('select', updateIndex).on('reInit', updateIndex);
    const unsubscribe = index.subscribe((at) => embla.scrollTo(at));
    return () => {
      cancel();
      unsubscribe();
      resizeObserver.disconnect();
      embla.destroy();
    };
  }, [index]);

  return (
    <section
      ref={viewport}
      class={styles.viewport}
      aria-label={label}
      aria-roledescription="翻页"
      tabIndex={tabIndex}
      onClick={onPress}
      onKeyDown={(event) => {
        const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
        const next = index.peek() + (step ?? 0);
        if (!step || event.target !== event.currentTarget || next < 0 || next >= count) return;
        event.preventDefault();
        index.value = next;
      }}
    >
      <div class={styles.pages}>
        {Array.from({ length: count }, (_, at) => (
          <div key={at} class={styles.page} aria-hidden={at !== current}>
            {Math.abs(at - current) <= neighbours.value && page(at)}
          </div>
        ))}
      </div>
    </section>
  );
}
