import DOMPurify from 'dompurify';

/** Where the address of a picture waits that is not loaded. */
const ASIDE = 'data-src';

const TAGS = [
  ...['a', 'b', 'blockquote', 'br', 'caption', 'code', 'col', 'colgroup', 'del', 'div', 'em', 'font'],
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'li', 'ol', 'p', 'pre', 's', 'span'],
  ...['strike', 'strong', 'sub', 'sup', 'table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'tr', 'u', 'ul'],
];
const ATTRIBUTES = [
  ...['align', 'alt', 'bgcolor', 'border', 'cellpadding', 'cellspacing', 'color', 'colspan', 'face'],
  ...['height', 'href', 'rowspan', 'size', 'src', 'start', 'style', 'title', 'valign', 'width', ASIDE],
];
/** How a text looks: nothing here takes it out of its place or loads anything. */
const STYLES = [
  ...['background-color', 'border', 'border-collapse', 'color', 'font-family', 'font-size', 'font-style'],
  ...['font-weight', 'list-style-type', 'text-align', 'text-decoration-line', 'text-indent'],
  ...['vertical-align', 'white-space', 'width'],
];
const WEB = /^https?:/i;
const ADDRESSES: { [attribute: string]: RegExp } = {
  href: /^(https?|mailto|tel):/i,
  // a picture from elsewhere would tell who reads this
  src: /^data:image\/(png|jpeg|gif|webp);/i,
  [ASIDE]: WEB,
};

function harmlessStyle({ style }: HTMLElement): string {
  const kept = STYLES.map((name) => [name, style.getPropertyValue(name)]).filter(
    ([, value]) => value && value !== 'initial',
  );
  return kept.map((pair) => pair.join(': ')).join('; ');
}

DOMPurify.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName, attrValue } = attribute;
  if (attrName === 'style') attribute.attrValue = harmlessStyle(element as HTMLElement);
  else if (ADDRESSES[attrName]?.test(attrValue) === false) {
    attribute.keepAttr = false;
    if (attrName === 'src' && WEB.test(attrValue)) element.setAttribute(ASIDE, attrValue);
  }
});

const ink = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;

/** Nearly black, or nearly white. */
function shadeOf(colour: string): 'black' | 'white' | undefined {
  ink.fillStyle = '#808080';
  ink.fillStyle = colour;
  const written = String(ink.fillStyle);
  if (/^#([0-5].){3}$/.test(written)) return 'black';
  return /^#([c-f].){3}$/.test(written) ? 'white' : undefined;
}

/** Letters that are black, or white on no ground of their own, have the colour of somebody's theme: it is left out. */
function followTheme(content: ParentNode) {
  for (const element of content.querySelectorAll<HTMLElement>('[color], [style*="color"]')) {
    const shade = shadeOf(element.style.color || element.getAttribute('color') || '');
    if (!shade || (shade === 'white' && element.closest('[bgcolor], [style*="background-color"]'))) continue;
    element.removeAttribute('color');
    element.style.removeProperty('color');
    if (!element.style.length) element.removeAttribute('style');
  }
}

/** What others wrote, as markup that can be read here and does nothing. */
export function cleanHtml(html: string): string {
  const content = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM: true,
  }) as Element;
  followTheme(content);
  return content.innerHTML;
}

/** What was written here, for others: a browser writes colours of the theme along, and pictures have an address again. */
export function forOthers(html: string): string {
  const template = document.createElement('template');
  template.innerHTML = html;
  followTheme(template.content);
  for (const picture of template.content.querySelectorAll(`[${ASIDE}]`)) {
    picture.setAttribute('src', picture.getAttribute(ASIDE) as string);
    picture.removeAttribute(ASIDE);
  }
  return template.innerHTML;
}
