import type { ChatDataModel } from '../../../api/records/member';

type Kind = 'email' | 'url' | 'tel';
/** A piece of a message; with a `kind` something can be done with it. */
export interface Part {
  text: string;
  kind?: Kind;
}

const SCHEME = '[hH][tT]{2}[pP][sS]?://';
/** What also ends a sentence, and what stands in brackets, belongs to an address if more of it follows. */
const BETWEEN = String.raw`(?:[.,;:?!]|[([][\w.-]*[)\]])*`;
const PATH = String.raw`(?:[/?#](?:(?![,;!](?:www\.|${SCHEME}))${BETWEEN}[\w@+~#&/=%$-])*)?`;

/** Bounded, so that no message takes long. */
const PATTERNS: Record<Kind, string> = {
  email: String.raw`\b[\w.-]{1,64}@[\w.-]{1,255}\.\w{2,24}\b`,
  url: String.raw`(?:${SCHEME}(?:[.:]*[\w@%+~-])+|\b[\w.-]{1,100}\.[a-z]{2,6}\b(?::\d+)?)${PATH}`,
  tel: String.raw`[\d()-]{5,18}`,
};
const KINDS = Object.keys(PATTERNS) as Kind[];
const ANY = new RegExp(KINDS.map((kind) => `(?<${kind}>${PATTERNS[kind]})`).join('|'), 'g');

/** Behind a slash stands a part of another address or of a path, whether or not that was found. */
const INSIDE = /((\/\/|\\)[^\s,;!，。；、]*|\/[\w.~%=&?#:+@-]*)$/;
const isPart = (found: string, before: string) => !/^https?:/i.test(found) && INSIDE.test(before);

/** So many are found in one message: each is a control of its own, and slow to draw. */
const MOST = 100;

export function partsOf(text: string): Part[] {
  const parts: Part[] = [];
  let end = 0;
  let count = 0;
  for (const { 0: found, index, groups = {} } of text.matchAll(ANY)) {
    if (groups.url && isPart(found, text.slice(Math.max(0, index - 255), index))) continue;
    if (index > end) parts.push({ text: text.slice(end, index) });
    parts.push({ text: found, kind: KINDS.find((kind) => groups[kind]) });
    end = index + found.length;
    if (++count === MOST) break;
  }
  if (end < text.length) parts.push({ text: text.slice(end) });
  return parts;
}

const known = new WeakMap<ChatDataModel, Part[]>();

/** Each message is searched once, however often it is drawn. */
export function partsOfMessage(message: ChatDataModel): Part[] {
  const parts = known.get(message) ?? partsOf(message.content?.msg ?? '[无法显示的消息]');
  known.set(message, parts);
  return parts;
}
