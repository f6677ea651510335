import type { HistoryDetailModel } from '../../api/records/history';
import { isObject } from '../../api/records/record';
import { readJson } from '../../core/json';
import { RecentlySaved } from '../../core/RecentlySaved';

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

/** Returns the same text for equal minutes, because the service and the host app may format their JSON differently. */
export const versionOf = (summary = '') => JSON.stringify(readMinutes(summary) ?? '');

interface LatestMinutes {
  summary?: string;
  /** The versions that the user has seen or written, from `versionOf`. */
  knownVersions: ReadonlySet<string>;
}

const published = new RecentlySaved<LatestMinutes & { seqid: string }>();
export const addPublished = (seqid: string, minutes: LatestMinutes) => published.add({ seqid, ...minutes });

/** Returns the minutes in a meeting's record, or the newer ones that this device has just published. */
export function latestMinutes({ seqid, summary }: HistoryDetailModel): LatestMinutes {
  const version = versionOf(summary);
  const own = published.values.filter((one) => one.seqid === seqid).pop();
  return own?.knownVersions.has(version) ? own : { summary, knownVersions: new Set([version]) };
}
