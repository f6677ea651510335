import type { Page } from 'playwright-core';

/**
 * Returns the texts and icons of the top page that overlap, are covered or are cut, in words. What the user can scroll
 * into view is no fault. Runs in the page, so it has everything that it needs inside.
 */
function findFaults(): string[] {
  /** A text or an icon. */
  interface Mark {
    element: Element;
    name: string;
    /** The visible part. */
    box: DOMRect;
    /** The font size, or the size of the icon. */
    size: number;
    isScrollable: boolean;
  }
  /** Overlaps below this fraction of `size` can't be noticed. */
  const TOLERANCE = 0.12;
  /** Many TVs crop 2.5 % at each edge. */
  const edge = document.documentElement.dataset.device === 'tv' ? 0.024 : 0;

  const faults = new Set<string>();
  const scopes = [...document.querySelectorAll('[data-scope]')].filter((one) => one.getClientRects().length);
  const scope = scopes[scopes.length - 1]!;

  const boxOf = (left: number, top: number, right: number, bottom: number) =>
    new DOMRect(left, top, Math.max(0, right - left), Math.max(0, bottom - top));
  const intersection = (one: DOMRect, other: DOMRect) =>
    boxOf(
      Math.max(one.left, other.left),
      Math.max(one.top, other.top),
      Math.min(one.right, other.right),
      Math.min(one.bottom, other.bottom),
    );
  const isEmpty = ({ width, height }: DOMRect) => !width || !height;
  const contentBox = (element: Element) => {
    const { left, top } = element.getBoundingClientRect();
    const [x, y] = [left + element.clientLeft, top + element.clientTop];
    return boxOf(x, y, x + element.clientWidth, y + element.clientHeight);
  };

  /** Reduces a mark to the part that the elements around it show. */
  function clip(mark: Mark, around: Element | null) {
    let [scrollsX, scrollsY] = [false, false];
    const clipTo = (port: DOMRect, hasEllipsis: boolean) => {
      const visible = intersection(mark.box, port);
      const limit = mark.size * TOLERANCE;
      const isCutX = !hasEllipsis && !scrollsX && mark.box.width - visible.width > limit;
      const isCutY = !scrollsY && mark.box.height - visible.height > limit;
      if (!isEmpty(visible) && (isCutX || isCutY)) faults.add(`${mark.name} is cut`);
      mark.box = visible;
    };
    for (let at = around; at && !isEmpty(mark.box); at = at.parentElement) {
      const { overflowX, overflowY, textOverflow, position } = getComputedStyle(at);
      scrollsX ||= /auto|scroll/.test(overflowX) && at.scrollWidth > at.clientWidth + 1;
      scrollsY ||= /auto|scroll/.test(overflowY) && at.scrollHeight > at.clientHeight + 1;
      if ((overflowX !== 'visible' || overflowY !== 'visible') && at.clientWidth)
        clipTo(contentBox(at), textOverflow === 'ellipsis');
      if (position === 'fixed') break;
    }
    clipTo(boxOf(edge * innerWidth, 0, (1 - edge) * innerWidth, innerHeight), false);
    clipTo(boxOf(0, edge * innerHeight, innerWidth, (1 - edge) * innerHeight), false);
    mark.isScrollable = scrollsX || scrollsY;
  }

  // Hides notices, because they are temporary and may cover something. Enables pointer events for all elements, because
  // `elementsFromPoint` skips the others.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`
    * { pointer-events: auto !important; }
    :is([role=status], [role=status] *, [data-ignores-taps]) { visibility: hidden !important; }
  `);
  document.adoptedStyleSheets = [sheet];

  const marks: Mark[] = [];
  function add(element: Element, name: string, box: DOMRect, size: number, around: Element | null) {
    const isShown = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    if (!isShown || box.width < 2) return;
    const mark = { element, name, box, size, isScrollable: false };
    clip(mark, around);
    if (!isEmpty(mark.box)) marks.push(mark);
  }
  const texts = document.createTreeWalker(scope, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const element = text.parentElement!;
    const range = document.createRange();
    range.selectNodeContents(text);
    const fontSize = Number.parseFloat(getComputedStyle(element).fontSize);
    if (text.data.trim())
      for (const { left, top, right, bottom } of range.getClientRects()) {
        // The box of a line is higher than its letters.
        const [middle, half] = [(top + bottom) / 2, fontSize * 0.45];
        const letters = boxOf(left, middle - half, right, middle + half);
        add(element, `"${text.data.trim().slice(0, 20)}"`, letters, fontSize, element);
      }
  }
  for (const icon of scope.querySelectorAll('button svg, p svg')) {
    const owner = icon.closest('button, p')!;
    const { left, top, right, bottom } = icon.getBoundingClientRect();
    const margin = (right - left) * 0.15;
    const drawing = boxOf(left + margin, top + margin, right - margin, bottom - margin);
    const name = `the icon of "${owner.ariaLabel ?? owner.textContent?.slice(0, 20)}"`;
    add(icon, name, drawing, right - left, icon.parentElement);
  }

  const isOpaque = (element: Element) => {
    const [, , , alpha = 1] = getComputedStyle(element)
      .backgroundColor.match(/[\d.]+/g)!
      .map(Number);
    return alpha > 0.6 || element.matches('video, img, canvas');
  };
  /** The opaque element that hides a point of a mark. */
  function coverOf({ element }: Mark, x: number, y: number): Element | undefined {
    // The browser would round the point, perhaps to an element beside the mark.
    const elements = document.elementsFromPoint(Math.floor(x), Math.floor(y));
    const own = elements.findIndex((at) => at.contains(element) || element.contains(at));
    return elements.slice(0, Math.max(0, own)).find(isOpaque);
  }
  /** Whether a cover is intended: a title in front of scrolled rows, or a part of the same control. */
  function isIntended(cover: Element, { element, isScrollable }: Mark): boolean {
    if (cover.parentElement?.matches('span, button') && cover.parentElement.contains(element)) return true;
    for (let at: Element | null = cover; at && !at.contains(element); at = at.parentElement)
      if (/sticky|fixed|absolute/.test(getComputedStyle(at).position)) return isScrollable;
    return false;
  }

  marks.forEach((mark, at) => {
    const { left, top, width, height } = mark.box;
    for (const x of [0.1, 0.5, 0.9])
      for (const y of [0.15, 0.85]) {
        const cover = coverOf(mark, left + x * width, top + y * height);
        if (cover && !isIntended(cover, mark))
          faults.add(`${mark.name} is covered by "${cover.textContent?.slice(0, 20)}"`);
      }
    for (const other of marks.slice(at + 1)) {
      const both = intersection(mark.box, other.box);
      const limit = Math.min(mark.size, other.size) * TOLERANCE;
      const [x, y] = [both.left + both.width / 2, both.top + both.height / 2];
      const isSame = mark.element === other.element && mark.name === other.name;
      if (isSame || both.width <= limit || both.height <= limit) continue;
      if (!coverOf(mark, x, y) && !coverOf(other, x, y)) faults.add(`${mark.name} overlaps ${other.name}`);
    }
  });
  document.adoptedStyleSheets = [];
  return [...faults];
}

/** Window sizes in which each page must be readable, besides the usual one. */
export const WINDOW_SIZES = {
  phone: ['320x568', '375x400', '812x375', '430x932', '673x841'],
  pad: ['1112x834', '556x834', '1920x950'],
  tv: ['1280x720', '3840x2160'],
};

/** Waits until the new size is rendered, and ends all animations but the endless ones. Runs in the page. */
async function settle() {
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  for (const animation of document.getAnimations())
    if (animation.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) animation.finish();
}

/**
 * Returns what `findFaults` finds in each of these window sizes. Calls `onResized` before, for example to take a
 * screenshot.
 */
export async function layoutFaults(page: Page, sizes: string[], onResized = async (_size: string) => {}) {
  const usual = page.viewportSize()!;
  const faults: string[] = [];
  for (const size of sizes) {
    const [width, height] = size.split('x').map(Number) as [number, number];
    await page.setViewportSize({ width, height });
    await page.evaluate(settle);
    await onResized(size);
    faults.push(...(await page.evaluate(findFaults)).map((fault) => `${size}: ${fault}`));
  }
  await page.setViewportSize(usual);
  await page.evaluate(settle);
  return faults;
}
