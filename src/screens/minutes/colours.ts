type Colour = readonly number[];
interface Colours {
  textColour?: Colour;
  backgroundColour?: Colour;
}

const COLOURED = '[color], [bgcolor], [style*="color"], [style*="background"], mark';
/** Browsers wrap copied text that had no element of its own, and give the wrapper the colours of the page. */
const COPIED_TEXT_WRAPPER = '[style*="display: inline !important"]';
/** The background of these elements comes from the page, because users highlight only words and cells. */
const BLOCK = 'blockquote, div, h1, h2, h3, h4, h5, h6, li, ol, p, pre, table, tbody, tfoot, thead, tr, ul';
const BLACK: Colour = [0, 0, 0];
const WHITE: Colour = [255, 255, 255];
const THEME_TEXT_COLOURS = [BLACK, WHITE].map(String);
/**
 * The background of minutes (`--card`) in the light and the dark theme. The keys are the CSS variables for text colours
 * that are readable on it.
 */
const THEME_BACKGROUNDS = { '--on-light': WHITE, '--on-dark': [31, 31, 31] };

const canvas = document.createElement('canvas').getContext('2d', {
  willReadFrequently: true,
}) as CanvasRenderingContext2D;

/** Converts a CSS colour to red, green and blue from 0 to 255. Returns `undefined` if it is mostly transparent. */
function parseColour(css: string): Colour | undefined {
  canvas.fillStyle = 'transparent';
  canvas.fillStyle = css;
  canvas.clearRect(0, 0, 1, 1);
  canvas.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0, opacity = 0] = canvas.getImageData(0, 0, 1, 1).data;
  return opacity > 127 ? [red, green, blue] : undefined;
}

const parsedColours = new Map<string, Colour | undefined>([['', undefined]]);

function colourOf(css: string): Colour | undefined {
  if (!parsedColours.has(css)) parsedColours.set(css, parseColour(css));
  return parsedColours.get(css);
}

/** The colours that an element sets itself. */
function ownColours(element: HTMLElement): Colours {
  const { color, backgroundColor } = element.style;
  const [defaultText, defaultBackground] = element.matches('mark') ? ['black', 'yellow'] : ['', ''];
  return {
    textColour: colourOf(color || element.getAttribute('color') || defaultText),
    backgroundColour: colourOf(backgroundColor || element.getAttribute('bgcolor') || defaultBackground),
  };
}

/** Relative luminance, from 0 to 1. */
function luminance(colour: Colour): number {
  const [red = 0, green = 0, blue = 0] = colour.map((part) => (part / 255) ** 2.2);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrastRatio(one: Colour, other: Colour): number {
  const [a, b] = [luminance(one) + 0.05, luminance(other) + 0.05];
  return Math.max(a, b) / Math.min(a, b);
}

const MIN_CONTRAST = 3;
const isTooPaleOnWhite = (text: Colour) => contrastRatio(text, WHITE) < MIN_CONTRAST;
const isNearlyWhite = (background: Colour) => Math.min(...background) >= 240;

/** Makes a text colour lighter or darker until it has the contrast that it has on white. */
function readableOn(background: Colour, text: Colour): Colour {
  const target = Math.min(7, Math.max(MIN_CONTRAST, contrastRatio(text, WHITE)));
  const isDark = contrastRatio(WHITE, background) > contrastRatio(BLACK, background);
  let readable = text;
  while (contrastRatio(readable, background) < target)
    readable = readable.map((part) => Math.round(isDark ? Math.min(255, part * 1.15 + 4) : part * 0.85));
  return readable;
}

/**
 * Yields every element that sets colours, with the colours that it inherits. The caller may change the element: its
 * descendants inherit the new colours.
 */
function* colouredElements(text: ParentNode): Generator<[element: HTMLElement, inherited: Colours]> {
  const seen = new Map<Element | null | undefined, Colours>();
  for (const element of text.querySelectorAll<HTMLElement>(COLOURED)) {
    const inherited = seen.get(element.parentElement?.closest(COLOURED)) ?? {};
    yield [element, inherited];
    seen.set(element, effectiveColours(element, inherited));
  }
}

function effectiveColours(element: HTMLElement, inherited: Colours): Colours {
  const { textColour = inherited.textColour, backgroundColour = inherited.backgroundColour } =
    ownColours(element);
  return { textColour, backgroundColour };
}

function removeStyles(element: HTMLElement, ...names: string[]) {
  for (const name of names) element.style.removeProperty(name);
  if (!element.style.length) element.removeAttribute('style');
}

function removeBackground(element: HTMLElement) {
  element.removeAttribute('bgcolor');
  removeStyles(element, 'background-color');
}

function removeTextColour(element: HTMLElement) {
  element.removeAttribute('color');
  removeStyles(element, 'color');
}

/** Removes white backgrounds, and the text colours of both themes on them, so that the text follows the reader's theme. */
export function dropDefaultColours(text: ParentNode) {
  for (const [element, inherited] of colouredElements(text)) {
    const { textColour, backgroundColour = WHITE } = ownColours(element);
    if (inherited.backgroundColour || !isNearlyWhite(backgroundColour)) continue;
    removeBackground(element);
    if (!inherited.textColour && THEME_TEXT_COLOURS.includes(String(textColour))) removeTextColour(element);
  }
}

/**
 * The background behind most of the text: a colour, 'dark' if the page doesn't name it but its text is pale, or '' for
 * white.
 */
function pageBackground(text: Element): string {
  const lengths = new Map([['', text.textContent?.length ?? 0]]);
  const add = ({ textColour, backgroundColour }: Colours, length: number) => {
    const unnamed = textColour && isTooPaleOnWhite(textColour) ? 'dark' : '';
    const background = backgroundColour
      ? String(isNearlyWhite(backgroundColour) ? '' : backgroundColour)
      : unnamed;
    lengths.set(background, (lengths.get(background) ?? 0) + length);
  };
  for (const [element, inherited] of colouredElements(text)) {
    const length = element.textContent?.length ?? 0;
    add(inherited, -length);
    add(effectiveColours(element, inherited), length);
  }
  const [[background] = ['']] = [...lengths].sort(([, one], [, other]) => other - one);
  return background;
}

/**
 * Removes the colours of the page that a text was copied from: all backgrounds except highlighted words, and text
 * colours too pale for a white background. The text may still contain code, so it stays in its own inert document.
 */
export function removePageColours(text: Element) {
  const wrappers = text.ownerDocument.createElement('div');
  wrappers.append(...[...text.querySelectorAll(COPIED_TEXT_WRAPPER)].map((each) => each.cloneNode(true)));
  const page = pageBackground(wrappers.hasChildNodes() ? wrappers : text);
  const isHighlight = (element: Element, { backgroundColour }: Colours) =>
    backgroundColour && String(backgroundColour) !== page && !element.matches(BLOCK);
  const onWhite = new Set<Element>();
  // highlighted text keeps its colour, even if it inherits that from the page
  for (const [element, { textColour, backgroundColour }] of colouredElements(text)) {
    const own = ownColours(element);
    const behind = own.backgroundColour ?? backgroundColour;
    if (behind ? isNearlyWhite(behind) : !page) onWhite.add(element);
    if (isHighlight(element, own) && !own.textColour && textColour)
      element.style.color = `rgb(${textColour})`;
  }
  for (const [element, inherited] of colouredElements(text)) {
    const own = ownColours(element);
    if (isHighlight(element, own)) continue;
    removeBackground(element);
    const isUnreadable = own.textColour && isTooPaleOnWhite(own.textColour) && !onWhite.has(element);
    if (isUnreadable && !inherited.backgroundColour) removeTextColour(element);
  }
}

/**
 * Gives coloured text a readable variant of its colour for each theme, in CSS variables. The colour that the user chose
 * stays in the HTML. Text on a coloured background keeps its colour.
 */
export function addReadableColours(text: ParentNode) {
  for (const [element, inherited] of colouredElements(text)) {
    const { textColour, backgroundColour } = effectiveColours(element, inherited);
    if (!textColour && !backgroundColour) continue;
    for (const [name, background] of Object.entries(THEME_BACKGROUNDS))
      element.style.setProperty(
        name,
        textColour && !backgroundColour ? `rgb(${readableOn(background, textColour)})` : 'currentcolor',
      );
  }
}

/** Removes what `addReadableColours` added, and the styles that browsers copy from it while the user edits. */
export function removeReadableColours(text: ParentNode) {
  for (const element of text.querySelectorAll<HTMLElement>('[style]'))
    removeStyles(element, '-webkit-text-fill-color', ...Object.keys(THEME_BACKGROUNDS));
}
