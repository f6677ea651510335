type Handler = (event: TouchEvent) => void;

/**
 * Follows a touch after its `touchstart`. The browser sends the other events to the element where the touch started, also
 * after Preact has removed that. Example: a list arrives while the user is pulling it down.
 */
export function followTouch({ target }: Pick<Event, 'target'>, end: Handler, move?: Handler) {
  const touched = target as HTMLElement;
  const touch = new AbortController();
  const options = { passive: true, signal: touch.signal };
  const endTouch = (event: TouchEvent) => {
    touch.abort();
    end(event);
  };
  if (move) touched.addEventListener('touchmove', move, options);
  touched.addEventListener('touchend', endTouch, options);
  touched.addEventListener('touchcancel', endTouch, options);
}
