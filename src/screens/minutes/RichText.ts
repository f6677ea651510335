import { signal } from '@preact/signals';
import { edit } from '../../ui/focus/arrowKeys';
import { showNotice } from '../../ui/overlays/notice';
import { cleanHtml } from './cleanHtml';
import { addReadableColours } from './colours';
import { showEmbeddedImages, toReadableDataUrl } from './images';

const TOGGLES = [
  'underline',
  'strikeThrough',
  'bold',
  'italic',
  'insertUnorderedList',
  'insertOrderedList',
] as const;
export type Toggle = (typeof TOGGLES)[number];

/** On the scale of `<font size>`, from 1 to 7. */
const NORMAL_SIZE = '3';

/** Not `queryCommandValue('fontSize')`, because it returns the displayed size, which our style sheet changes. */
const sizeAt = (node: Node | null) =>
  (node instanceof Element ? node : node?.parentElement)?.closest<HTMLFontElement>('font[size]')?.size ??
  NORMAL_SIZE;

const isSameRange = (one: Range, other: Range | undefined) =>
  one.startContainer === other?.startContainer &&
  one.startOffset === other.startOffset &&
  one.endContainer === other.endContainer &&
  one.endOffset === other.endOffset;

/** What the user pastes or drops, as clean HTML. Empty if it is only text. */
function pastedHtml(data: DataTransfer): string {
  const html = cleanHtml(data.getData('text/html'), true);
  const images = [...data.files].filter(({ type }) => type.startsWith('image/'));
  // Spreadsheets add an image of the copied table, so an image counts only without text. An image that was copied from
  // a page also comes as HTML, but with the URL of a web server, from which the editor loads nothing.
  if (images.length && !html.replace(/<[^<>]*>/g, '').trim())
    return images.map((image) => `<img src="${URL.createObjectURL(image)}">`).join('');
  return html;
}

const EMPTY_LINE = '<p><br></p>';

/**
 * HTML with more elements is inserted as a block of its own, because the browser could need a minute to merge it with the
 * text around it.
 */
const MAX_MERGED_ELEMENTS = 200;
const EMPTY_BLOCK = '<div data-pasted><hr></div>';

/** Whether the text ends with a table or code block. Then it needs an empty line below, where the user can continue. */
function endsWithBlock(text: Element): boolean {
  const block = [...text.querySelectorAll('table, pre')].pop();
  if (!block) return false;
  const afterBlock = new Range();
  afterBlock.selectNodeContents(text);
  afterBlock.setStartAfter(block);
  const following = afterBlock.cloneContents();
  return !following.textContent?.trim() && !following.querySelector('br, img');
}

/** The format at the caret. */
interface Format {
  toggles: readonly Toggle[];
  size: string;
}

/** Makes an element an editor for formatted text. */
export class RichText {
  readonly format = signal<Format>({ toggles: [], size: NORMAL_SIZE });
  #lastRange: Range | undefined;

  constructor(
    private readonly element: HTMLElement,
    label: string,
    html: string,
    private readonly maxLength: number,
    abortSignal: AbortSignal,
  ) {
    element.innerHTML = cleanHtml(html);
    if (endsWithBlock(element)) element.insertAdjacentHTML('beforeend', EMPTY_LINE);
    addReadableColours(element);
    void showEmbeddedImages(element);
    const attributes = {
      contenteditable: 'true',
      role: 'textbox',
      'aria-label': label,
      'aria-multiline': 'true',
      spellcheck: 'false',
      translate: 'no', // otherwise the browser's translation would be saved
    };
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
    document.addEventListener('selectionchange', this.#updateFormat, { signal: abortSignal });
    element.addEventListener('beforeinput', this.#beforeInput, { signal: abortSignal });
  }

  get html() {
    return this.element.innerHTML;
  }

  /** The text as displayed, without the line breaks of the HTML source. */
  get text() {
    return (this.element.textContent ?? '').replace(/\s+/g, (space) => (space.includes('\n') ? '' : space));
  }

  readonly toggle = (command: Toggle) => this.#run(command);

  readonly setSize = (chosen: string) => {
    const size = chosen === this.format.value.size ? NORMAL_SIZE : chosen;
    this.#run('fontSize', size);
    this.format.value = { ...this.format.value, size };
  };

  /** Runs an editing command at the caret. If the toolbar has the focus, returns it to the text. */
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
    this.#updateFormat();
  }

  #updateFormat = () => {
    const selection = getSelection();
    if (!selection?.rangeCount || !this.element.contains(selection.anchorNode)) return;
    const range = selection.getRangeAt(0).cloneRange();
    const { size } = this.format.value;
    this.format.value = {
      toggles: TOGGLES.filter((command) => document.queryCommandState(command)),
      // a size that was just chosen is in no element until the user types
      size: isSameRange(range, this.#lastRange) ? size : sizeAt(selection.anchorNode),
    };
    this.#lastRange = range;
  };

  /**
   * Limits the length of typed text, and cleans what is pasted or dropped. The browser itself inserts only plain text,
   * because HTML from a hostile page could cover the application with a false sign-in.
   */
  #beforeInput = (event: InputEvent) => {
    const { dataTransfer } = event;
    if (dataTransfer?.types.some((type) => type !== 'text/plain')) {
      event.preventDefault();
      const html = pastedHtml(dataTransfer);
      if (html) void this.#insertHtml(html);
      else document.execCommand('insertText', false, dataTransfer.getData('text/plain'));
    } else if (event.inputType === 'insertText' && this.text.length >= this.maxLength) {
      if (getSelection()?.isCollapsed) event.preventDefault();
    }
  };

  async #insertHtml(html: string) {
    const before = new Set(this.element.querySelectorAll('img'));
    const { body } = new DOMParser().parseFromString(html, 'text/html');
    if (endsWithBlock(body)) body.insertAdjacentHTML('beforeend', EMPTY_LINE);
    if (body.querySelectorAll('*').length > MAX_MERGED_ELEMENTS) this.#insertBlock(body);
    else document.execCommand('insertHTML', false, body.innerHTML);
    const images = [...this.element.querySelectorAll('img')].filter((image) => !before.has(image));
    addReadableColours(this.element);
    await showEmbeddedImages(this.element);
    for (const image of images) if (image.src) void this.#convert(image);
  }

  /** The browser inserts an empty block, so that undoing this removes the content as well. */
  #insertBlock(content: Element) {
    document.execCommand('insertHTML', false, EMPTY_BLOCK);
    const block = this.element.querySelector('[data-pasted]') as Element;
    block.removeAttribute('data-pasted');
    block.replaceChildren(...content.childNodes);
    getSelection()?.selectAllChildren(block);
    getSelection()?.collapseToEnd();
    this.element.dispatchEvent(new InputEvent('input'));
  }

  /** The user sees a pasted image at once. Meanwhile it is converted to a smaller one, which is published. */
  async #convert(image: HTMLImageElement) {
    const { src } = image;
    const converted = await toReadableDataUrl(image).catch(() => undefined);
    if (converted) {
      image.src = converted;
    } else {
      image.remove();
      void showNotice('无法粘贴该图片，请使用JPG或PNG格式', 'fail');
    }
    URL.revokeObjectURL(src);
    this.element.dispatchEvent(new InputEvent('input'));
  }
}
