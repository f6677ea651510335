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

/**
 * How far a box lies in a direction, and what it costs to go there, by the rule of CSS Spatial Navigation; nothing when
 * it doesn't lie there.
 */
function wayTo(from: Box, to: Box, direction: Direction): { length: number; cost: number } | undefined {
  const [near, far, start, end] = seenBy[direction](seenBelow(from, to));
  const [toNear, toFar, toStart, toEnd] = seenBy[direction](seenBelow(to, from));
  const shared = Math.min(end, toEnd) - Math.max(start, toStart);
  const ahead = toNear >= far - 1 || (toNear > near && toFar > far && shared > 0);
  const leavesRow = (direction === 'left' || direction === 'right') && shared <= 0;
  if (!ahead || leavesRow) return undefined;
  const gap = Math.max(0, toNear - far);
  const length = shared > 0 ? gap - 5 * Math.min(1, shared / (end - start)) : Math.hypot(gap, shared);
  const aside = shared > 0 ? 0 : -shared + (end - start) / 2;
  return { length, cost: length + aside * COST_ASIDE };
}

/** Whether a box reaches from side to side as far as all others. */
function isWidest(box: Box, boxes: readonly [unknown, Box][], direction: Direction): boolean {
  const [, , start, end] = seenBy[direction](box);
  return boxes.every(([, other]) => {
    const [, , otherStart, otherEnd] = seenBy[direction](other);
    return start <= otherStart && end >= otherEnd;
  });
}

/**
 * Which of the boxes an arrow key leads to; of equally near ones the first. Left and right stay in the row, up and down
 * may lead to any other.
 */
export function nearest<T>(from: Box, boxes: readonly [T, Box][], direction: Direction): T | undefined {
  const ways = boxes
    .flatMap(([item, box]) => {
      const way = wayTo(from, box, direction);
      return way ? [{ item, box, ...way }] : [];
    })
    .sort((one, other) => one.cost - other.cost);
  const [best] = ways;
  if (!best || !isWidest(best.box, boxes, direction)) return best?.item;
  // A row as wide as the screen shares everybody's column: that alone doesn't put it before a nearer one.
  return (ways.find(({ length }) => length < best.length) ?? best).item;
}
