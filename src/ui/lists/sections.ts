export type Key = string | number;

export interface Section<T> {
  /** Tells it from the others; without one its title does. */
  key?: Key;
  /** Stays in sight above its rows; none for a plain list. */
  title?: string;
  /** Behind the title, and whole where that is cut: （12） */
  count?: string;
  /** At the right edge of its head. */
  note?: string;
  /** A button at the right edge of its head. */
  action?: { title: string; run: () => void };
  items: readonly T[];
  /** Lets its rows be dragged: this one was put before that one, or at the end. */
  onMove?: (row: Key, before: Key | undefined) => void;
}

/** Where a section stands in its list, in pixels: its head, its first row, its end. */
export interface SectionLayout<T> {
  key: Key;
  section: Section<T>;
  /** Those that are shown: none when it is folded. */
  items: readonly T[];
  top: number;
  start: number;
  end: number;
}

export function layOut<T>(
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

/** Which section is at this height; above or below the list the first or last one. */
export function sectionIndexAt(places: readonly SectionLayout<unknown>[], y: number): number {
  const at = places.findIndex(({ end }) => end > y + 1);
  return Math.max(0, at < 0 ? places.length - 1 : at);
}

/** Before which of the others a row comes that is dragged to this height. */
export const slotAt = ({ start, items }: SectionLayout<unknown>, top: number, rowPixels: number): number =>
  Math.max(0, Math.min(items.length - 1, Math.round((top - start) / rowPixels)));
