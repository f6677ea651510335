import { isObject } from '../../api/records/record';
import { readJson } from '../../core/json';

/** The minutes of a meeting. The meeting's record has them as JSON in `summary`. */
export interface Minutes {
  /** HTML. */
  content: string;
  publisher: string;
  number: string;
}

/** Converts plain text to HTML with a paragraph for each line. */
const textToHtml = (text: string) =>
  text
    .split('\n')
    .map((line) => {
      const paragraph = document.createElement('p');
      paragraph.textContent = line;
      return paragraph.outerHTML;
    })
    .join('');

const textOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '');

/** Reads `summary` of a meeting's record. If it isn't JSON, it is the text of the minutes. */
export function readMinutes(summary: string | undefined): Minutes | undefined {
  if (!summary) return undefined;
  const document = readJson(summary);
  if (!isObject(document)) return { content: textToHtml(summary), publisher: '', number: '' };
  const { content, publisher, number } = document;
  return { content: textOrEmpty(content), publisher: textOrEmpty(publisher), number: textOrEmpty(number) };
}
