import type { ChatDataModel } from '../../../api/records/member';

type Kind = 'email' | 'url' | 'tel';
/** A part of a message: a link if it has a `kind`, otherwise plain text. */
export interface MessagePart {
  text: string;
  kind?: Kind;
}

const SCHEME = '[hH][tT]{2}[pP][sS]?://';
/** Punctuation and brackets belong to a URL only if more of the URL follows. */
const PUNCTUATION = String.raw`(?:[.,;:?!]|[([][\w.-]*[)\]])*`;
const PATH = String.raw`(?:[/?#](?:(?![,;!](?:www\.|${SCHEME}))${PUNCTUATION}[\w@+~#&/=%$-])*)?`;

/** All lengths are limited, so that no message takes long to search. */
const PATTERNS: Record<Kind, string> = {
  email: String.raw`\b[\w.-]{1,64}@[\w.-]{1,255}\.\w{2,24}\b`,
  url: String.raw`(?:${SCHEME}(?:[.:]*[\w@%+~-])+|\b[\w.-]{1,100}\.[a-z]{2,6}\b(?::\d+)?)${PATH}`,
  tel: String.raw`[\d()-]{5,18}`,
};
const KINDS = Object.keys(PATTERNS) as Kind[];
const ANY_LINK = new RegExp(KINDS.map((kind) => `(?<${kind}>${PATTERNS[kind]})`).join('|'), 'g');

/** Matches text that ends inside a URL or a path. A domain that follows belongs to that path, and isn't a link. */
const ENDS_INSIDE_PATH = /((\/\/|\\)[^\s,;!，。；、]*|\/[\w.~%=&?#:+@-]*)$/;
const isPartOfPath = (found: string, before: string) =>
  !/^https?:/i.test(found) && ENDS_INSIDE_PATH.test(before);

/** More links would slow the chat down, because each is a control of its own. */
const MAX_LINKS = 100;

export function partsOf(text: string): MessagePart[] {
  const parts: MessagePart[] = [];
  let end = 0;
  let count = 0;
  for (const { 0: found, index, groups = {} } of text.matchAll(ANY_LINK)) {
    if (groups.url && isPartOfPath(found, text.slice(Math.max(0, index - 255), index))) continue;
    if (index > end) parts.push({ text: text.slice(end, index) });
    parts.push({ text: found, kind: KINDS.find((kind) => groups[kind]) });
    end = index + found.length;
    if (++count === MAX_LINKS) break;
  }
  if (end < text.length) parts.push({ text: text.slice(end) });
  return parts;
}

const cache = new WeakMap<ChatDataModel, MessagePart[]>();

/** Like `partsOf`, but with a cache, so that each message is searched only once. */
export function partsOfMessage(message: ChatDataModel): MessagePart[] {
  const parts = cache.get(message) ?? partsOf(message.content?.msg ?? '[无法显示的消息]');
  cache.set(message, parts);
  return parts;
}
