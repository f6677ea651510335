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

const ink = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;

/** Black or nearly so: the usual colour of a text, which is another one in the dark theme. */
function isUsual(colour: string) {
  ink.fillStyle = '#ffffff';
  ink.fillStyle = colour;
  return /^#([0-5].){3}$/.test(String(ink.fillStyle));
}

function harmlessStyle({ style }: HTMLElement): string {
  const kept = STYLES.map((name) => [name, style.getPropertyValue(name)]).filter(
    ([name, value]) => value && value !== 'initial' && !(name === 'color' && isUsual(value)),
  );
  return kept.map((pair) => pair.join(': ')).join('; ');
}

DOMPurify.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName, attrValue } = attribute;
  if (attrName === 'style') attribute.attrValue = harmlessStyle(element as HTMLElement);
  else if (attrName === 'color') attribute.keepAttr = !isUsual(attrValue);
  else if (ADDRESSES[attrName]?.test(attrValue) === false) {
    attribute.keepAttr = false;
    if (attrName === 'src' && WEB.test(attrValue)) element.setAttribute(ASIDE, attrValue);
  }
});

/** What others wrote, as markup that looks the same and does nothing. */
export const cleanHtml = (html: string): string =>
  DOMPurify.sanitize(html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  });

/** The same for whoever reads it elsewhere: its pictures have their addresses back. */
export function withPictures(clean: string): string {
  const template = document.createElement('template');
  template.innerHTML = clean;
  for (const picture of template.content.querySelectorAll(`[${ASIDE}]`)) {
    picture.setAttribute('src', picture.getAttribute(ASIDE) as string);
    picture.removeAttribute(ASIDE);
  }
  return template.innerHTML;
}
