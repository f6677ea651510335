import type { Page } from 'playwright-core';

/** A text or an icon. */
interface Mark {
  name: string;
  color: number[];
  /** The contrast that WCAG 2.1 AA requires: 4.5 for texts, 3 for icons. */
  required: number;
  box: { x: number; y: number; width: number; height: number };
}

/** The texts and icons of the top page that can be seen, with their colours. Runs in the page. */
function visibleMarks(): Mark[] {
  const scope = [...document.querySelectorAll('[data-scope]')]
    .filter((one) => one.getClientRects().length)
    .pop()!;
  const marks: Mark[] = [];
  const add = (element: Element, name: string, required: number, box: DOMRect) => {
    const { color, visibility } = getComputedStyle(element);
    if (
      visibility !== 'visible' ||
      box.width < 2 ||
      element.closest('[aria-hidden=true], [data-ignores-taps]')
    )
      return;
    const { x, y, width, height } = box;
    marks.push({ name, color: color.match(/[\d.]+/g)!.map(Number), required, box: { x, y, width, height } });
  };
  const texts = document.createTreeWalker(scope, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const range = document.createRange();
    range.selectNode(texts.currentNode);
    const text = texts.currentNode.textContent!.trim();
    if (text) add(texts.currentNode.parentElement!, text, 4.5, range.getBoundingClientRect());
  }
  for (const icon of scope.querySelectorAll('button svg, p svg')) {
    const owner = icon.closest('button, p')!;
    add(
      icon.parentElement!,
      `icon of ${owner.ariaLabel ?? owner.textContent}`,
      3,
      icon.getBoundingClientRect(),
    );
  }
  return marks;
}

/** The mean contrast between each mark and what is behind it. Runs in an empty page. */
async function contrasts([picture, marks]: [string, Mark[]]) {
  const image = new Image();
  image.src = `data:image/png;base64,${picture}`;
  await image.decode();
  const canvas = document.createElement('canvas');
  canvas.width = image.width;
  canvas.height = image.height;
  const context = canvas.getContext('2d')!;
  context.drawImage(image, 0, 0);
  const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
  const luminance = ([red = 0, green = 0, blue = 0]: Iterable<number>) =>
    0.2126 * linear(red / 255) + 0.7152 * linear(green / 255) + 0.0722 * linear(blue / 255);
  return marks.map(({ name, color, required, box }) => {
    const { data } = context.getImageData(box.x, box.y, Math.max(1, box.width), Math.max(1, box.height));
    let sum = 0;
    for (let at = 0; at < data.length; at += 4) sum += luminance(data.subarray(at, at + 3));
    const [dark, light] = [luminance(color), sum / (data.length / 4)].sort((one, other) => one - other);
    return { name, required, contrast: (light! + 0.05) / (dark! + 0.05) };
  });
}

/**
 * Returns the texts and icons of the top page whose contrast would be too low if all videos were white. `names` are all
 * that were measured.
 */
export async function contrastOverWhiteVideo(page: Page) {
  const marks = await page.evaluate(visibleMarks);
  await page.evaluate(() => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(`
      [data-scope] * { color: transparent !important; transition: none !important; }
      video { filter: brightness(0) invert(1) !important; }
    `);
    document.adoptedStyleSheets = [sheet];
  });
  const picture = (await page.screenshot()).toString('base64');
  await page.evaluate(() => {
    document.adoptedStyleSheets = [];
  });
  const empty = await page.context().newPage();
  const measured = await empty.evaluate(contrasts, [picture, marks] as [string, Mark[]]);
  await empty.close();
  return {
    names: measured.map(({ name }) => name),
    tooLow: measured.filter(({ required, contrast }) => contrast < required),
  };
}
