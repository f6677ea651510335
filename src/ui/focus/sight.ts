import { clock } from '../../core/clock';

/** Since when people see the focus where no key of theirs has led it, unless they have pressed something since. */
let seenSince: number | undefined;
/** So long it takes to take that in, in milliseconds. */
let enough = 400;

/** The focus has moved by itself, or what it is on now means something else. */
export function hasChanged() {
  seenSince = Number.POSITIVE_INFINITY;
  // Once it is painted.
  clock.after(0, () => {
    if (seenSince === Number.POSITIVE_INFINITY) seenSince = clock.elapsed();
  });
}

/** Somebody has pressed another key, or has tapped: they know where the focus is. */
export function wasSeen() {
  seenSince = undefined;
}

/** Whether an Enter now is still meant for what was there before; so is one that follows it as quickly. */
export function comesTooSoon(): boolean {
  if (seenSince === undefined || clock.elapsed() - seenSince >= enough) return false;
  seenSince = Math.max(seenSince, clock.elapsed());
  return true;
}

/** From now on no time is enough: how fast a test goes on tells nothing of what it has seen. */
export function trustNoClock() {
  enough = Number.POSITIVE_INFINITY;
}
