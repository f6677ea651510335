export type Direction = 'up' | 'down' | 'left' | 'right';
export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** A box as seen by who moves in a direction: where it begins and ends ahead, and from side to side. */
const seenBy: Record<Direction, (box: Box) => [near: number, far: number, start: number, end: number]> = {
  right: ({ left, right, top, bottom }) => [left, right, top, bottom],
  left: ({ left, right, top, bottom }) => [-right, -left, top, bottom],
  down: ({ left, right, top, bottom }) => [top, bottom, left, right],
  up: ({ left, right, top, bottom }) => [-bottom, -top, left, right],
};

/** Leaving one's row costs much more than leaving one's column. */
const COST_ASIDE: Record<Direction, number> = { left: 30, right: 30, up: 2, down: 2 };

/** How far a box lies in a direction, by the rule of CSS Spatial Navigation; without an end when it doesn't. */
export function distance(from: Box, to: Box, direction: Direction): number {
  const [near, far, start, end] = seenBy[direction](from);
  const [toNear, toFar, toStart, toEnd] = seenBy[direction](to);
  const shared = Math.min(end, toEnd) - Math.max(start, toStart);
  const ahead = toNear >= far - 1 || (toNear > near && toFar > far && shared > 0);
  if (!ahead) return Number.POSITIVE_INFINITY;
  const gap = Math.max(0, toNear - far);
  if (shared > 0) return gap - 5 * Math.min(1, shared / (end - start));
  return Math.hypot(gap, shared) + (-shared + (end - start) / 2) * COST_ASIDE[direction];
}

/** Which of the boxes an arrow key leads to; of equally near ones the first. */
export function nearest<T>(from: Box, boxes: readonly [T, Box][], direction: Direction): T | undefined {
  let best: T | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const [item, box] of boxes) {
    const far = distance(from, box, direction);
    if (far < least) [best, least] = [item, far];
  }
  return best;
}
