import DOMPurify from 'dompurify';
import { dropUsualColours, leavePage, showAsChosen } from './colours';

/** Where the address of a picture waits that is not loaded. */
const ASIDE = 'data-src';

const TAGS = [
  ...['a', 'b', 'blockquote', 'br', 'caption', 'code', 'col', 'colgroup', 'del', 'div', 'em', 'font'],
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'li', 'mark', 'ol', 'p', 'pre', 's'],
  ...['span', 'strike', 'strong', 'sub', 'sup'],
  ...['table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'tr', 'u', 'ul'],
];
const ATTRIBUTES = [
  ...['align', 'alt', 'bgcolor', 'border', 'cellpadding', 'cellspacing', 'color', 'colspan', 'face'],
  ...['height', 'href', 'rowspan', 'size', 'src', 'start', 'style', 'title', 'valign', 'width', ASIDE],
];
/** How a text looks: nothing here takes it out of its place or loads anything. */
const STYLES = [
  ...['background-color', 'border', 'border-collapse', 'color', 'font-family', 'font-size', 'font-style'],
  ...['font-weight', 'list-style-type', 'margin-left', 'text-align', 'text-decoration-line', 'text-indent'],
  ...['vertical-align', 'white-space', 'width'],
];
const WEB = /^https?:/i;
const ADDRESSES: { [attribute: string]: RegExp } = {
  href: /^(https?|mailto|tel):/i,
  // a picture from elsewhere would tell who reads this
  src: /^data:image\/(png|jpeg|gif|webp);/i,
  [ASIDE]: WEB,
};

function harmlessStyle(element: HTMLElement): string {
  const { style } = element;
  const margin = Number.parseFloat(style.marginLeft) || 0;
  const isLost: { [name: string]: boolean } = {
    // a page may let a picture shine through its letters
    color: /^transparent$|^rgba.*, 0\)$/.test(style.color),
    // left of the text nobody sees anything, such as the number of a pasted list
    'margin-left': margin < 0,
    'text-indent': Math.max(0, margin) + Number.parseFloat(style.textIndent) < 0,
    // whatever is written behind would stand right of the page as well
    'white-space': style.whiteSpace.includes('nowrap'),
    width: !element.matches('table, colgroup, col, th, td, img'),
  };
  const kept = STYLES.map((name) => [name, style.getPropertyValue(name)] as const).filter(
    ([name, value]) => value && value !== 'initial' && !isLost[name],
  );
  return kept.map(([name, value]) => `${name}: ${value === 'pre' ? 'pre-wrap' : value}`).join('; ');
}

DOMPurify.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName, attrValue } = attribute;
  if (attrName === 'style') {
    attribute.attrValue = harmlessStyle(element as HTMLElement);
    attribute.keepAttr = attribute.attrValue !== '';
  } else if (ADDRESSES[attrName]?.test(attrValue) === false) {
    attribute.keepAttr = false;
    if (attrName === 'src' && WEB.test(attrValue)) element.setAttribute(ASIDE, attrValue);
  }
});

/** More would hold up whoever opens them, before anything could be counted in a document. */
const MOST_ELEMENTS = 10_000;

function plainText(html: string): string {
  const text = html
    .replace(/<(\/(p|div|li|h\d|t[dhr])|br)\b/gi, '\n$&')
    .replace(/<[^<>]*>/g, '')
    .replace(/</g, '&lt;');
  return `<p style="white-space: pre-line">${text}</p>`;
}

/** Before the items of a list a word processor writes letters of a font that phones and TVs lack: "l" for a dot. */
function writeDots(text: Element) {
  for (const sign of text.querySelectorAll('[style*="mso-list:Ignore"]'))
    if (sign.firstChild && sign.closest('[style*="Wingdings"]')) sign.firstChild.textContent = '•';
}

function withoutPage(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  writeDots(body);
  leavePage(body);
  return body.innerHTML;
}

/** What others wrote, as markup that can be read here and does nothing; what was copied comes without its page. */
export function cleanHtml(html: string, isCopied = false): string {
  if ((html.match(/<[a-z]/gi)?.length ?? 0) > MOST_ELEMENTS) return plainText(html);
  const content = DOMPurify.sanitize(isCopied ? withoutPage(html) : html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM: true,
  }) as Element;
  dropUsualColours(content);
  return content.innerHTML;
}

/** What was written here, for others: colours are as they were chosen, and pictures have an address again. */
export function forOthers(html: string): string {
  const template = document.createElement('template');
  template.innerHTML = html;
  showAsChosen(template.content);
  dropUsualColours(template.content);
  for (const picture of template.content.querySelectorAll(`[${ASIDE}]`)) {
    picture.setAttribute('src', picture.getAttribute(ASIDE) as string);
    picture.removeAttribute(ASIDE);
  }
  return template.innerHTML;
}
