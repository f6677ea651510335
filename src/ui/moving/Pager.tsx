import { type Signal, useSignal } from '@preact/signals';
import EmblaCarousel from 'embla-carousel';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import styles from './Pager.module.css';

/** A touch goes on where it began, even when that is gone meanwhile: then `port` is told of it. */
function followTouch({ target }: Event, port: HTMLElement) {
  const touch = new AbortController();
  const tell = (event: Event) => {
    if (event.type !== 'touchmove') touch.abort();
    if (!port.contains(target as Element)) port.dispatchEvent(new TouchEvent(event.type, event));
  };
  for (const type of ['touchmove', 'touchend', 'touchcancel'])
    target?.addEventListener(type, tell, { signal: touch.signal });
}

interface Props {
  label: string;
  count: number;
  /** The page in sight; it follows the finger and may be set. */
  index: Signal<number>;
  /** Draws a page; only the one in sight and its neighbours are drawn. */
  page: (index: number) => ComponentChildren;
  /** A tap, or Enter. */
  onPress?: () => void;
  /** -1 when something else takes the keys and sets the page. */
  tabIndex?: number;
}

/** Pages side by side, turned by finger, mouse or, while it has the focus, the left and right keys. */
export function Pager({
  label,
  count,
  index,
  page,
  onPress,
  tabIndex = count > 1 || onPress ? 0 : -1,
}: Props) {
  const port = useRef<HTMLElement>(null);
  const current = index.value;
  /** What is in sight is drawn first. */
  const reach = useSignal(0);

  useEffect(() => {
    const cancel = clock.after(0, () => {
      reach.value = 1;
    });
    const embla = EmblaCarousel(port.current as HTMLElement, {
      startIndex: index.peek(),
      watchResize: false,
      watchDrag: (_, event) => {
        if ((event.target as Element).closest('[data-movable]')) return false;
        if (event.type === 'touchstart') followTouch(event, port.current as HTMLElement);
        return true;
      },
      watchSlides: () => {
        outdate();
        return false;
      },
    });
    /** Pages that come or go are taken in at rest: a finger would lose its hold. */
    let isOutdated = false;
    const renew = () => {
      const { dragHandler, scrollBody } = embla.internalEngine();
      if (!isOutdated || dragHandler.pointerDown() || !scrollBody.settled()) return;
      isOutdated = false;
      embla.reInit();
    };
    const outdate = () => {
      isOutdated = true;
      renew();
    };
    embla.on('pointerUp', renew).on('settle', renew);
    /** All pages are as wide as the port; to watch each of a hundred takes long. */
    let width: number | undefined;
    const resizes = new ResizeObserver(([entry]) => {
      const now = entry?.contentRect.width;
      // Behind a page it has none.
      if (!now) return;
      if (width !== undefined && width !== now) {
        embla.scrollTo(index.peek(), true);
        outdate();
      }
      width = now;
    });
    resizes.observe(embla.rootNode());
    const follow = () => {
      index.value = embla.selectedScrollSnap();
    };
    embla.on('select', follow).on('reInit', follow);
    const unfollow = index.subscribe((at) => embla.scrollTo(at));
    return () => {
      cancel();
      unfollow();
      resizes.disconnect();
      embla.destroy();
    };
  }, [index]);

  return (
    <section
      ref={port}
      class={styles.port}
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
            {Math.abs(at - current) <= reach.value && page(at)}
          </div>
        ))}
      </div>
    </section>
  );
}
