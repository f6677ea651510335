import DOMPurify from 'dompurify';

const TAGS = [
  ...['a', 'b', 'blockquote', 'br', 'caption', 'code', 'col', 'colgroup', 'del', 'div', 'em', 'font'],
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'li', 'ol', 'p', 'pre', 's', 'span'],
  ...['strike', 'strong', 'sub', 'sup', 'table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'tr', 'u', 'ul'],
];
const ATTRIBUTES = [
  ...['align', 'alt', 'bgcolor', 'border', 'cellpadding', 'cellspacing', 'color', 'colspan', 'face'],
  ...['height', 'href', 'rowspan', 'size', 'src', 'start', 'style', 'title', 'valign', 'width'],
];
/** How a text looks: nothing here takes it out of its place or loads anything. */
const STYLES = [
  ...['background-color', 'border', 'border-collapse', 'color', 'font-family', 'font-size', 'font-style'],
  ...['font-weight', 'list-style-type', 'text-align', 'text-decoration-line', 'text-indent'],
  ...['vertical-align', 'white-space', 'width'],
];
const ADDRESSES: { [attribute: string]: RegExp } = {
  href: /^(https?|mailto|tel):/i,
  // a picture from elsewhere would tell who reads this
  src: /^data:image\/(png|jpeg|gif|webp);/i,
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
  else if (ADDRESSES[attrName]?.test(attrValue) === false) attribute.keepAttr = false;
});

/** What others wrote, as markup that looks the same and does nothing. */
export const cleanHtml = (html: string): string =>
  DOMPurify.sanitize(html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  });
