import { signal } from '@preact/signals';
import { edit } from '../../ui/focus/arrowKeys';
import { cleanHtml } from './cleanHtml';
import { showReadably } from './colours';
import { shrunk } from './pictures';

const TOGGLES = [
  'underline',
  'strikeThrough',
  'bold',
  'italic',
  'insertUnorderedList',
  'insertOrderedList',
] as const;
export type Toggle = (typeof TOGGLES)[number];

/** On the scale of 1 to 7 on which documents of the web count. */
const USUAL_SIZE = '3';

/** The browser would tell it by what is seen, which has sizes of its own. */
const sizeAt = (place: Node | null) =>
  (place instanceof Element ? place : place?.parentElement)?.closest<HTMLFontElement>('font[size]')?.size ??
  USUAL_SIZE;

const isSame = (one: Range, other: Range | undefined) =>
  one.startContainer === other?.startContainer &&
  one.startOffset === other.startOffset &&
  one.endContainer === other.endContainer &&
  one.endOffset === other.endOffset;

/** What comes from elsewhere, as markup: a text with its pictures, or pictures alone; nothing for a plain text. */
function broughtBy(data: DataTransfer): string {
  const html = cleanHtml(data.getData('text/html'), true);
  const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'));
  // a table comes with a picture of itself, and a picture of a page with an address that is not loaded here
  if (!pictures.length || html.replace(/<[^<>]*>/g, '').trim()) return html;
  return pictures.map((picture) => `<img src="${URL.createObjectURL(picture)}">`).join('');
}

/** What a text needs below a table or code that ends it, for people to go on there. */
const LINE = '<p><br></p>';

function endsWithBox(text: Element): boolean {
  const box = [...text.querySelectorAll('table, pre')].pop();
  if (!box) return false;
  const below = new Range();
  below.selectNodeContents(text);
  below.setStartAfter(box);
  const rest = below.cloneContents();
  return !rest.textContent?.trim() && !rest.querySelector('br, img');
}

/** How the text is at the caret. */
interface Format {
  toggles: readonly Toggle[];
  size: string;
}

/** An element in which people write a text with formats. */
export class RichText {
  readonly format = signal<Format>({ toggles: [], size: USUAL_SIZE });
  /** What was selected last. */
  #range: Range | undefined;

  constructor(
    private readonly element: HTMLElement,
    label: string,
    html: string,
    private readonly maxLength: number,
    abortSignal: AbortSignal,
  ) {
    element.innerHTML = cleanHtml(html);
    if (endsWithBox(element)) element.insertAdjacentHTML('beforeend', LINE);
    showReadably(element);
    const kind = {
      contenteditable: 'true',
      role: 'textbox',
      'aria-label': label,
      'aria-multiline': 'true',
      spellcheck: 'false',
    };
    for (const [name, value] of Object.entries(kind)) element.setAttribute(name, value);
    document.addEventListener('selectionchange', this.#follow, { signal: abortSignal });
    element.addEventListener('beforeinput', this.#check, { signal: abortSignal });
  }

  get html() {
    return this.element.innerHTML;
  }

  /** As it is seen: lines in the markup are none in the text. */
  get text() {
    return (this.element.textContent ?? '').replace(/\s*\n\s*/g, '');
  }

  readonly toggle = (command: Toggle) => this.#run(command);

  readonly setSize = (chosen: string) => {
    const size = chosen === this.format.value.size ? USUAL_SIZE : chosen;
    this.#run('fontSize', size);
    this.format.value = { ...this.format.value, size };
  };

  /** Whoever chose a format by a key goes on writing in it. */
  #run(command: string, value?: string) {
    const selection = getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
    if (document.activeElement !== this.element) {
      edit(this.element);
      if (range && this.element.contains(range.startContainer)) {
        selection?.removeAllRanges();
        selection?.addRange(range);
      }
    }
    document.execCommand(command, false, value);
    this.#follow();
  }

  #follow = () => {
    const selection = getSelection();
    if (!selection?.rangeCount || !this.element.contains(selection.anchorNode)) return;
    const range = selection.getRangeAt(0).cloneRange();
    const { size } = this.format.value;
    this.format.value = {
      toggles: TOGGLES.filter((command) => document.queryCommandState(command)),
      // one that was chosen at a caret is nowhere yet
      size: isSame(range, this.#range) ? size : sizeAt(selection.anchorNode),
    };
    this.#range = range;
  };

  /** No more is typed than fits, and what is brought from elsewhere comes in clean. */
  #check = (event: InputEvent) => {
    const brought = event.dataTransfer && broughtBy(event.dataTransfer);
    const isFull = event.inputType === 'insertText' && this.text.length >= this.maxLength;
    // if nothing is left after cleaning, the browser would paste the original markup
    const isMarkup = event.dataTransfer?.types.includes('text/html');
    if (brought || isMarkup || (isFull && getSelection()?.isCollapsed)) event.preventDefault();
    if (brought) this.#insert(brought);
  };

  #insert(html: string) {
    const before = new Set(this.element.querySelectorAll('img'));
    const { body } = new DOMParser().parseFromString(html, 'text/html');
    document.execCommand('insertHTML', false, endsWithBox(body) ? html + LINE : html);
    showReadably(this.element);
    for (const picture of this.element.querySelectorAll('img'))
      if (picture.src && !before.has(picture)) void this.#shrink(picture);
  }

  /** People see a picture at once and go on, while what others will get of it is made. */
  async #shrink(picture: HTMLImageElement) {
    const { src } = picture;
    const small = await shrunk(picture).catch(() => undefined);
    if (small) picture.src = small;
    else picture.remove();
    URL.revokeObjectURL(src);
    this.element.dispatchEvent(new InputEvent('input'));
  }
}
