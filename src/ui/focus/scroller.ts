/** Returns the closest element that can be scrolled in this direction: `element` itself or one around it. */
export function scrollerOf(element: Element | null, axis: 'x' | 'y' = 'y'): Element | undefined {
  for (let at = element; at; at = at.parentElement) {
    const overflow = axis === 'y' ? at.scrollHeight - at.clientHeight : at.scrollWidth - at.clientWidth;
    const style = getComputedStyle(at);
    if (overflow > 1 && /auto|scroll/.test(axis === 'y' ? style.overflowY : style.overflowX)) return at;
  }
  return undefined;
}
