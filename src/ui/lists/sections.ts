export type Key = string | number;

export interface Section<T> {
  /** Identifies the section. By default, its title does. */
  key?: Key;
  /** The sticky head. Without a title, the section is a plain list. */
  title?: string;
  /** Shown after the title, for example （12）. */
  count?: string;
  /** A text at the right edge of the head. */
  note?: string;
  /** A button at the right edge of the head. */
  action?: { title: string; run: () => void };
  items: readonly T[];
  /** Lets the user drag rows. Called with the dropped row and the one that follows it now, `undefined` at the end. */
  onMove?: (row: Key, before: Key | undefined) => void;
}

/** The position of a section in its list, in pixels: `top` of its head, `start` of its first row, and `end`. */
export interface SectionLayout<T> {
  key: Key;
  section: Section<T>;
  /** Empty while the section is folded. */
  items: readonly T[];
  top: number;
  start: number;
  end: number;
}

export function layOutSections<T>(
  sections: readonly Section<T>[],
  folded: ReadonlySet<Key>,
  headPixels: number,
  rowPixels: number,
): SectionLayout<T>[] {
  let top = 0;
  return sections.map((section, index) => {
    const key = section.key ?? section.title ?? index;
    const items = folded.has(key) ? [] : section.items;
    const start = top + (section.title ? headPixels : 0);
    const place = { key, section, items, top, start, end: start + items.length * rowPixels };
    top = place.end;
    return place;
  });
}

/** Returns the index of the section at position `y`. If `y` is outside the list, returns the first or the last one. */
export function sectionIndexAt(places: readonly SectionLayout<unknown>[], y: number): number {
  const at = places.findIndex(({ end }) => end > y + 1);
  return Math.max(0, at < 0 ? places.length - 1 : at);
}

/** Returns the index that a row gets if it is dropped at position `top`. */
export const slotAt = ({ start, items }: SectionLayout<unknown>, top: number, rowPixels: number): number =>
  Math.max(0, Math.min(items.length - 1, Math.round((top - start) / rowPixels)));
