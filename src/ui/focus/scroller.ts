/** What scrolls around an element, down or across; nothing when all of it is in sight. */
export function scrollerOf(element: Element | null, axis: 'x' | 'y' = 'y'): Element | undefined {
  for (let at = element; at; at = at.parentElement) {
    const room = axis === 'y' ? at.scrollHeight - at.clientHeight : at.scrollWidth - at.clientWidth;
    const style = getComputedStyle(at);
    if (room > 1 && /auto|scroll/.test(axis === 'y' ? style.overflowY : style.overflowX)) return at;
  }
  return undefined;
}
