import { isObject } from '../../../api/records/record';

/**
 * Whom a change on the shared board concerns: the members who drew what was changed. New drawings reach everybody in
 * the picture.
 */
export function authorsOf(text: string, own: string): string[] {
  const { operation, memid, memidList } = read(text);
  const isOther = (one: unknown): one is string => typeof one === 'string' && one !== own;
  if (operation === undefined || operation === 'added') return [];
  if (isOther(memid)) return [memid];
  return operation === 'clear' && Array.isArray(memidList) ? memidList.filter(isOther) : [];
}

/** The viewer who tells with this message that they have opened their board, if it is such a message. */
export function openedBy(text: string): string | undefined {
  const { operation, memid } = read(text);
  return operation === 'opened' ? String(memid) : undefined;
}

function read(text: string) {
  try {
    const news: unknown = JSON.parse(text);
    return isObject(news) ? news : {};
  } catch {
    return {};
  }
}
