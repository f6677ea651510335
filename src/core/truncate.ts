const characters = new Intl.Segmenter();

/** The first `count` characters of a text as people see them: a flag or a family is one. */
export function truncate(text: string, count: number): string {
  let beginning = '';
  for (const { segment } of characters.segment(text)) {
    if (!count--) break;
    beginning += segment;
  }
  return beginning;
}
