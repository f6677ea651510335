const characters = new Intl.Segmenter();

/** Returns the first `count` visible characters. An emoji that consists of several code points counts as one. */
export function truncate(text: string, count: number): string {
  let start = '';
  for (const { segment } of characters.segment(text)) {
    if (!count--) break;
    start += segment;
  }
  return start;
}
