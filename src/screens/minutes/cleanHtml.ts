import DOMPurify from 'dompurify';
import { dropDefaultColours, removePageColours, removeReadableColours } from './colours';
import { isImageUrl, UNLOADED_SRC } from './images';

const TAGS = [
  ...['a', 'b', 'blockquote', 'br', 'caption', 'code', 'col', 'colgroup', 'del', 'div', 'em', 'font'],
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'li', 'mark', 'ol', 'p', 'pre', 's'],
  ...['span', 'strike', 'strong', 'sub', 'sup'],
  ...['table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'tr', 'u', 'ul'],
];
const ATTRIBUTES = [
  ...['align', 'alt', 'bgcolor', 'border', 'cellpadding', 'cellspacing', 'color', 'colspan', 'face'],
  ...['height', 'href', 'rowspan', 'size', 'src', 'start', 'style', 'title', 'valign', 'width', UNLOADED_SRC],
];
/** These styles load nothing, and can't move an element outside the text. */
const STYLES = [
  ...['background-color', 'border', 'border-collapse', 'color', 'font-family', 'font-size', 'font-style'],
  ...['font-weight', 'list-style-type', 'margin-left', 'text-align', 'text-decoration-line', 'text-indent'],
  ...['vertical-align', 'white-space', 'width'],
];
/** An attribute with another value is removed. */
const ALLOWED_VALUES: { [attribute: string]: RegExp } = {
  href: /^(https?|mailto|tel):/i,
  border: /^\d?(px)?$/i,
};
/** Below 10 pixels or points on each side. Wider borders could push the text out of the window. */
const BORDER_WIDTHS = /^((thin|medium|thick|\d(\.\d+)?p[xt])( |$))+$/;

function harmlessStyle(element: HTMLElement): string {
  const { style } = element;
  const margin = Number.parseFloat(style.marginLeft) || 0;
  const isDropped: { [name: string]: boolean } = {
    // some pages show a background image through transparent letters
    color: /^transparent$|^rgba.*, 0\)$/.test(style.color),
    border: !BORDER_WIDTHS.test(style.borderWidth),
    // text to the left of the minutes is invisible, for example the numbers of a pasted list
    'margin-left': margin < 0,
    'text-indent': Math.max(0, margin) + Number.parseFloat(style.textIndent) < 0,
    // a paragraph that never wraps makes the page wider, and the text after it as well
    'white-space': style.whiteSpace.includes('nowrap'),
    width: !element.matches('table, colgroup, col, th, td, img'),
  };
  const kept = STYLES.map((name) => [name, style.getPropertyValue(name)] as const).filter(
    ([name, value]) => value && value !== 'initial' && !isDropped[name],
  );
  return kept.map(([name, value]) => `${name}: ${value === 'pre' ? 'pre-wrap' : value}`).join('; ');
}

DOMPurify.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName, attrValue } = attribute;
  if (attrName === 'style') {
    attribute.attrValue = harmlessStyle(element as HTMLElement);
    attribute.keepAttr = attribute.attrValue !== '';
  } else if (attrName === 'src') {
    // `showEmbeddedImages` loads an image only after it has checked its size
    attribute.keepAttr = false;
    if (isImageUrl(attrValue)) element.setAttribute(UNLOADED_SRC, attrValue);
  } else if (attrName === UNLOADED_SRC) {
    attribute.keepAttr = isImageUrl(attrValue);
  } else if (ALLOWED_VALUES[attrName]?.test(attrValue) === false) {
    attribute.keepAttr = false;
  }
});

/** HTML with more elements is shown as plain text, because parsing it would block the page. */
const MAX_ELEMENTS = 10_000;
/** Deeper HTML is shown as plain text as well, because a long text in hundreds of elements takes all memory. */
const MAX_DEPTH = 100;
const TOO_DEEP = Array(MAX_DEPTH + 1)
  .fill('*')
  .join('>');

function asPlainText(html: string): string {
  const text = html
    .replace(/<(\/(p|div|li|h\d|t[dhr])|br)\b/gi, '\n$&')
    .replace(/<[^<>]*>/g, '')
    .replace(/</g, '&lt;');
  return `<p style="white-space: pre-line">${text}</p>`;
}

/** Word processors mark list items with letters of a symbol font, for example "l" for a dot. Most devices lack that font. */
function replaceSymbolFont(text: Element) {
  for (const marker of text.querySelectorAll('[style*="mso-list:Ignore"]'))
    if (marker.firstChild && marker.closest('[style*="Wingdings"]')) marker.firstChild.textContent = '•';
}

function withoutPageStyle(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  replaceSymbolFont(body);
  removePageColours(body);
  return body.innerHTML;
}

/**
 * Removes everything from HTML that could run code, load something or cover the page. If it was copied from a page, the
 * colours of that page are removed as well.
 */
export function cleanHtml(html: string, isCopied = false): string {
  if ((html.match(/<[a-z]/gi)?.length ?? 0) > MAX_ELEMENTS) return asPlainText(html);
  const content = DOMPurify.sanitize(isCopied ? withoutPageStyle(html) : html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM: true,
  }) as Element;
  if (content.querySelector(TOO_DEEP)) return asPlainText(html);
  dropDefaultColours(content);
  return content.innerHTML;
}

/** The editor's HTML as it is published: colours as the user chose them, and images with their URLs. */
export function htmlToPublish(html: string): string {
  const template = document.createElement('template');
  template.innerHTML = html;
  removeReadableColours(template.content);
  dropDefaultColours(template.content);
  for (const image of template.content.querySelectorAll(`[${UNLOADED_SRC}]`)) {
    image.setAttribute('src', image.getAttribute(UNLOADED_SRC) as string);
    image.removeAttribute(UNLOADED_SRC);
  }
  return template.innerHTML;
}
