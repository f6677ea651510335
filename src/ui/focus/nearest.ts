export type Direction = 'up' | 'down' | 'left' | 'right';
export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** A box as seen by who moves in a direction: where it begins and ends ahead, and from side to side. */
const seenBy: Record<Direction, (box: Box) => [near: number, far: number, start: number, end: number]> = {
  right: ({ left, right, top, bottom }) => [left, right, top, bottom],
  left: ({ left, right, top, bottom }) => [-right, -left, top, bottom],
  down: ({ left, right, top, bottom }) => [top, bottom, left, right],
  up: ({ left, right, top, bottom }) => [-bottom, -top, left, right],
};

/** What lies below others, such as a picture with buttons on it, is to the keys a line across its middle. */
function seenBelow({ left, right, top, bottom }: Box, other: Box): Box {
  const covers = left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
  const middle = (top + bottom) / 2;
  return covers ? { left, right, top: middle, bottom: middle } : { left, right, top, bottom };
}

/** Leaving one's column costs more than a longer way. */
const COST_ASIDE = 2;

/** How far a box lies in a direction, by the rule of CSS Spatial Navigation; without an end when it doesn't. */
function distance(from: Box, to: Box, direction: Direction): number {
  const [near, far, start, end] = seenBy[direction](seenBelow(from, to));
  const [toNear, toFar, toStart, toEnd] = seenBy[direction](seenBelow(to, from));
  const shared = Math.min(end, toEnd) - Math.max(start, toStart);
  const ahead = toNear >= far - 1 || (toNear > near && toFar > far && shared > 0);
  const leavesRow = (direction === 'left' || direction === 'right') && shared <= 0;
  if (!ahead || leavesRow) return Number.POSITIVE_INFINITY;
  const gap = Math.max(0, toNear - far);
  if (shared > 0) return gap - 5 * Math.min(1, shared / (end - start));
  return Math.hypot(gap, shared) + (-shared + (end - start) / 2) * COST_ASIDE;
}

/**
 * Which of the boxes an arrow key leads to; of equally near ones the first. Left and right stay in the row, up and down
 * may lead to any other.
 */
export function nearest<T>(from: Box, boxes: readonly [T, Box][], direction: Direction): T | undefined {
  let best: T | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const [item, box] of boxes) {
    const far = distance(from, box, direction);
    if (far < least) [best, least] = [item, far];
  }
  return best;
}
