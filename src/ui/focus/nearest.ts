export type Direction = 'up' | 'down' | 'left' | 'right';
export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/**
 * The edges of a box relative to a direction: `near` and `far` along it, `start` and `end` across it. Values grow in
 * the direction. Example: for `up`, `near` is the lower edge.
 */
const edgesOf: Record<Direction, (box: Box) => [near: number, far: number, start: number, end: number]> = {
  right: ({ left, right, top, bottom }) => [left, right, top, bottom],
  left: ({ left, right, top, bottom }) => [-right, -left, top, bottom],
  down: ({ left, right, top, bottom }) => [top, bottom, left, right],
  up: ({ left, right, top, bottom }) => [-bottom, -top, left, right],
};

/** Reduces a box that contains the other one to a line across its middle. Example: a video with buttons on it. */
function reduceIfAround({ left, right, top, bottom }: Box, other: Box): Box {
  const isAround = left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
  const middle = (top + bottom) / 2;
  return isAround ? { left, right, top: middle, bottom: middle } : { left, right, top, bottom };
}

/** A distance to the side costs this many times as much as one straight ahead. */
const SIDE_WEIGHT = 2;

/**
 * Returns the distance to a box and its cost by the rule of CSS Spatial Navigation. Returns `undefined` if the box
 * isn't in this direction.
 */
function pathTo(from: Box, to: Box, direction: Direction): { distance: number; cost: number } | undefined {
  const [near, far, start, end] = edgesOf[direction](reduceIfAround(from, to));
  const [toNear, toFar, toStart, toEnd] = edgesOf[direction](reduceIfAround(to, from));
  const overlap = Math.min(end, toEnd) - Math.max(start, toStart);
  const isAhead = toNear >= far - 1 || (toNear > near && toFar > far && overlap > 0);
  const leavesRow = (direction === 'left' || direction === 'right') && overlap <= 0;
  if (!isAhead || leavesRow) return undefined;
  const gap = Math.max(0, toNear - far);
  const distance = overlap > 0 ? gap - 5 * Math.min(1, overlap / (end - start)) : Math.hypot(gap, overlap);
  const aside = overlap > 0 ? 0 : -overlap + (end - start) / 2;
  return { distance, cost: distance + aside * SIDE_WEIGHT };
}

/** Whether no other box extends further to either side. */
function isWidest(box: Box, boxes: readonly [unknown, Box][], direction: Direction): boolean {
  const [, , start, end] = edgesOf[direction](box);
  return boxes.every(([, other]) => {
    const [, , otherStart, otherEnd] = edgesOf[direction](other);
    return start <= otherStart && end >= otherEnd;
  });
}

/**
 * Returns the item to which an arrow key leads. Left and right stay in the row, up and down may lead to any item. Of
 * equally near ones, the first wins.
 */
export function nearest<T>(from: Box, boxes: readonly [T, Box][], direction: Direction): T | undefined {
  const paths = boxes
    .flatMap(([item, box]) => {
      const path = pathTo(from, box, direction);
      return path ? [{ item, box, ...path }] : [];
    })
    .sort((one, other) => one.cost - other.cost);
  const [best] = paths;
  if (!best || !isWidest(best.box, boxes, direction)) return best?.item;
  // A row as wide as the screen overlaps with every column, so it has no advantage over a nearer control.
  return (paths.find(({ distance }) => distance < best.distance) ?? best).item;
}
