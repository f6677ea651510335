type Colour = readonly number[];
interface TextColours {
  textColour?: Colour;
  backgroundColour?: Colour;
}

const COLOURED = '[color], [bgcolor], [style*="color"], [style*="background"], mark';
/** What browsers put around copied letters that had no element of their own, with the ground on which they stood. */
const BARE = '[style*="display: inline !important"]';
/** People mark words and cells: what a page has below a block is its own. */
const BLOCK = 'blockquote, div, h1, h2, h3, h4, h5, h6, li, ol, p, pre, table, tbody, tfoot, thead, tr, ul';
const BLACK: Colour = [0, 0, 0];
const WHITE: Colour = [255, 255, 255];
const THEME_TEXT_COLOURS = [BLACK, WHITE].map(String);
/** On what minutes are read, `--card` of each theme, and where the colour waits in which letters are seen there. */
const THEME_BACKGROUNDS = { '--on-light': WHITE, '--on-dark': [31, 31, 31] };

const canvas = document.createElement('canvas').getContext('2d', {
  willReadFrequently: true,
}) as CanvasRenderingContext2D;

/** Red, green and blue from 0 to 255; nothing for a colour that lets through what is behind it. */
function paint(written: string): Colour | undefined {
  canvas.fillStyle = 'transparent';
  canvas.fillStyle = written;
  canvas.clearRect(0, 0, 1, 1);
  canvas.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0, opacity = 0] = canvas.getImageData(0, 0, 1, 1).data;
  return opacity > 127 ? [red, green, blue] : undefined;
}

/** A text has many letters and few colours. */
const painted = new Map<string, Colour | undefined>([['', undefined]]);

function colourOf(written: string): Colour | undefined {
  if (!painted.has(written)) painted.set(written, paint(written));
  return painted.get(written);
}

function lookOf(element: HTMLElement): TextColours {
  const { color, backgroundColor } = element.style;
  const [usualInk, usualGround] = element.matches('mark') ? ['black', 'yellow'] : ['', ''];
  return {
    textColour: colourOf(color || element.getAttribute('color') || usualInk),
    backgroundColour: colourOf(backgroundColor || element.getAttribute('bgcolor') || usualGround),
  };
}

/** How bright a colour is to the eye, from 0 to 1. */
function brightness(colour: Colour): number {
  const [red = 0, green = 0, blue = 0] = colour.map((part) => (part / 255) ** 2.2);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(one: Colour, other: Colour): number {
  const [a, b] = [brightness(one) + 0.05, brightness(other) + 0.05];
  return Math.max(a, b) / Math.min(a, b);
}

/** What can just be read. */
const LEAST_CONTRAST = 3;
const isPale = (ink: Colour) => contrast(ink, WHITE) < LEAST_CONTRAST;
const isWhite = (ground: Colour) => Math.min(...ground) >= 240;

/** An ink as much lighter or darker as it takes to be read like on the white sheet for which it was chosen. */
function readable(ink: Colour, paper: Colour): Colour {
  const wanted = Math.min(7, Math.max(LEAST_CONTRAST, contrast(ink, WHITE)));
  const isDark = contrast(WHITE, paper) > contrast(BLACK, paper);
  let seen = ink;
  while (contrast(seen, paper) < wanted)
    seen = seen.map((part) => Math.round(isDark ? Math.min(255, part * 1.15 + 4) : part * 0.85));
  return seen;
}

/** Every element with colours of its own, and the colours around it; the next ones see it as it was left. */
function* coloured(text: ParentNode): Generator<[element: HTMLElement, around: TextColours]> {
  const looks = new Map<Element | null | undefined, TextColours>();
  for (const element of text.querySelectorAll<HTMLElement>(COLOURED)) {
    const around = looks.get(element.parentElement?.closest(COLOURED)) ?? {};
    yield [element, around];
    const { textColour = around.textColour, backgroundColour = around.backgroundColour } = lookOf(element);
    looks.set(element, { textColour, backgroundColour });
  }
}

function removeStyles(element: HTMLElement, ...names: string[]) {
  for (const name of names) element.style.removeProperty(name);
  if (!element.style.length) element.removeAttribute('style');
}

/** Leaves out what a text has by itself: a white ground, and letters in the colour of somebody's theme. */
export function dropUsualColours(text: ParentNode) {
  for (const [element, around] of coloured(text)) {
    const { textColour, backgroundColour = WHITE } = lookOf(element);
    if (around.backgroundColour || !isWhite(backgroundColour)) continue;
    element.removeAttribute('bgcolor');
    removeStyles(element, 'background-color');
    if (around.textColour || !THEME_TEXT_COLOURS.includes(String(textColour))) continue;
    element.removeAttribute('color');
    removeStyles(element, 'color');
  }
}

/** On what most letters stand: a ground, or one that isn't told but must be dark; nothing for white paper. */
function pageBelow(text: Element): string {
  const letters = new Map([['', text.textContent?.length ?? 0]]);
  const count = ({ textColour, backgroundColour }: TextColours, more: number) => {
    const unknown = textColour && isPale(textColour) ? 'dark' : '';
    const page = backgroundColour ? String(isWhite(backgroundColour) ? '' : backgroundColour) : unknown;
    letters.set(page, (letters.get(page) ?? 0) + more);
  };
  for (const [element, around] of coloured(text)) {
    const { textColour = around.textColour, backgroundColour = around.backgroundColour } = lookOf(element);
    const length = element.textContent?.length ?? 0;
    count(around, -length);
    count({ textColour, backgroundColour }, length);
  }
  const [[page] = ['']] = [...letters].sort(([, one], [, other]) => other - one);
  return page;
}

/**
 * Takes a copied text off its page: all grounds but people's marks, and letters too pale for white paper.
 * The text may still hold what runs or loads something, and never leaves its own document.
 */
export function leavePage(text: Element) {
  const told = text.ownerDocument.createElement('div');
  told.append(...[...text.querySelectorAll(BARE)].map((each) => each.cloneNode(true)));
  const page = pageBelow(told.hasChildNodes() ? told : text);
  const isMark = (element: Element, { backgroundColour }: TextColours) =>
    backgroundColour && String(backgroundColour) !== page && !element.matches(BLOCK);
  /** Letters that stood on white paper are no paler here. */
  const onWhite = new Set<Element>();
  // on somebody's marks the letters stay as they are, also those that had their colour from the page
  for (const [element, { textColour, backgroundColour }] of coloured(text)) {
    const own = lookOf(element);
    const below = own.backgroundColour ?? backgroundColour;
    if (below ? isWhite(below) : !page) onWhite.add(element);
    if (isMark(element, own) && !own.textColour && textColour) element.style.color = `rgb(${textColour})`;
  }
  for (const [element, around] of coloured(text)) {
    const own = lookOf(element);
    if (isMark(element, own)) continue;
    element.removeAttribute('bgcolor');
    removeStyles(element, 'background-color');
    if (around.backgroundColour || onWhite.has(element) || !own.textColour || !isPale(own.textColour))
      continue;
    element.removeAttribute('color');
    removeStyles(element, 'color');
  }
}

/** Has letters on no ground of their own seen so that they can be read in either theme. What was chosen stays. */
export function showReadably(text: ParentNode) {
  for (const [element, around] of coloured(text)) {
    const { textColour = around.textColour, backgroundColour = around.backgroundColour } = lookOf(element);
    if (!textColour && !backgroundColour) continue;
    for (const [name, paper] of Object.entries(THEME_BACKGROUNDS))
      element.style.setProperty(
        name,
        textColour && !backgroundColour ? `rgb(${readable(textColour, paper)})` : 'currentcolor',
      );
  }
}

/** Takes back what `showReadably` did, and what a browser made of it while somebody wrote. */
export function showAsChosen(text: ParentNode) {
  for (const element of text.querySelectorAll<HTMLElement>('[style]'))
    removeStyles(element, '-webkit-text-fill-color', ...Object.keys(THEME_BACKGROUNDS));
}
