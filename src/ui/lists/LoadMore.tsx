import { useEffect, useRef } from 'preact/hooks';

interface Props {
  /** How much is there already: only when it has grown is the end looked for again. */
  loaded: number;
  onEnd: () => void;
}

/** Ends a list that comes in pages: asks for the next one shortly before it is in sight. */
export function LoadMore({ loaded, onEnd }: Props) {
  const end = useRef<HTMLDivElement>(null);
  const ask = useRef(onEnd);
  ask.current = onEnd;
  useEffect(() => {
    const sight = new IntersectionObserver(
      (seen) => seen.some((entry) => entry.isIntersecting) && ask.current(),
    );
    sight.observe(end.current as HTMLElement);
    return () => sight.disconnect();
  }, [loaded]);
  return <div ref={end} style={{ height: '1px', marginTop: '-1px' }} />;
}
