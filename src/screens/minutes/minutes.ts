import { isObject } from '../../api/records/record';
import { readJson } from '../../core/json';

/** The minutes of a meeting, as they stand in its record. */
export interface Minutes {
  /** HTML. */
  content: string;
  publisher: string;
  number: string;
}

const asHtml = (text: string) =>
  text
    .split('\n')
    .map((line) => {
      const paragraph = document.createElement('p');
      paragraph.textContent = line;
      return paragraph.outerHTML;
    })
    .join('');

const textIn = (value: unknown) => (typeof value === 'string' ? value : '');

/** Nothing where there are none yet; a text that is no document of ours is their body. */
export function readMinutes(summary: string | undefined): Minutes | undefined {
  if (!summary) return undefined;
  const document = readJson(summary);
  if (!isObject(document)) return { content: asHtml(summary), publisher: '', number: '' };
  const { content, publisher, number } = document;
  return { content: textIn(content), publisher: textIn(publisher), number: textIn(number) };
}
